import type { Move } from '@zenqo/contracts/map-moves.ts'
import { compareText } from '../data/map-point.ts'
import type { LatLng } from '../geometry/projection.ts'
import { inBounds, type MapBounds } from '../geometry/spans.ts'
import type { Style } from '../mapkit/types.ts'
import { cached } from '../tiles/cached.ts'
import { placeIdOf } from '../tiles/places.ts'
import { arrivalOf, cityOf, movedAtMs, originOf } from './moves.ts'

const MAX_REST_LINES = 60
const MAX_PICKED_LINES = 12

/** The moves between the same two places, which share a line. */
export interface MovePair {
  key: string
  from: LatLng
  to: LatLng
  fromLabel: string
  /** A move goes by its mover's contact id. */
  moveIds: string[]
  newest: number
}

/** "dim" while other moves are picked. */
export type LineState = 'rest' | 'picked' | 'dim'

/** Newest first. */
export function buildMovePairs(moves: readonly Move[]): MovePair[] {
  const pairs = new Map<string, MovePair>()
  for (const move of moves) {
    const [from, to] = [originOf(move), arrivalOf(move)]
    const key = `${placeIdOf(from)}>${placeIdOf(to)}`
    const pair = cached(pairs, key, () => ({
      key,
      from,
      to,
      fromLabel: cityOf(move.fromLabel),
      moveIds: [],
      newest: 0,
    }))
    pair.moveIds.push(move.contactId)
    pair.newest = Math.max(pair.newest, movedAtMs(move) ?? 0)
  }
  return [...pairs.values()].sort((a, b) => b.newest - a.newest || compareText(a.key, b.key))
}

export function lineState({ moveIds }: MovePair, picked: ReadonlySet<string>): LineState {
  if (picked.size === 0) return 'rest'
  return moveIds.some(id => picked.has(id)) ? 'picked' : 'dim'
}

export interface LineFilters {
  sameTile(pair: MovePair): boolean
  endInView(pair: MovePair): boolean
  cap?: number
}

/** The picked lines wherever they are; with nothing picked, the newest lines that have an end in view. */
export function linesToDraw(
  pairs: readonly MovePair[],
  picked: ReadonlySet<string>,
  { sameTile, endInView, cap = MAX_REST_LINES }: LineFilters,
) {
  return pairs
    .map(pair => ({ pair, state: lineState(pair, picked) }))
    .filter(({ pair, state }) => (state === 'picked' || (state === 'rest' && endInView(pair))) && !sameTile(pair))
    .slice(0, picked.size > 0 ? MAX_PICKED_LINES : cap)
}

export const lineStyleOptions = (state: LineState, isDark: boolean): Style => ({
  lineWidth: state === 'picked' ? 1.5 : 1.25,
  lineCap: 'round',
  lineJoin: 'round',
  strokeColor: isDark ? '#ffffff' : '#000000',
  strokeOpacity: state === 'picked' ? 0.85 : 0.45,
})

/** Where the origin of a line that begins off screen is marked. */
export const labelPoint = (path: readonly LatLng[], visible: MapBounds) =>
  path.find(point => inBounds(point, visible)) ?? null
