/*
 * Reads the places and dates of a move, selects the moves of a period and words them for display.
 * movedAtMs is the one place that parses a date, so filtering, sorting and labels agree on which
 * moves count as undated.
 */
import { DAY_MS } from '@zenqo/contracts/time.ts'
import type { Move } from '@zenqo/contracts/map-moves.ts'
import type { LatLng } from '../geometry/projection.ts'
import { shortPlaceLabel } from '../tiles/copy.ts'

/** In days. */
export const MOVE_PERIODS = [7, 30, 90] as const
export type MovePeriod = (typeof MOVE_PERIODS)[number]
export const DEFAULT_MOVE_PERIOD: MovePeriod = 30

export const originOf = (move: Move): LatLng => ({ latitude: move.fromLat, longitude: move.fromLng })
export const arrivalOf = (move: Move): LatLng => ({ latitude: move.toLat, longitude: move.toLng })

export function movedAtMs({ movedAt }: Move): number | null {
  // A missing date becomes an empty string, which parses to NaN and takes the same path to null as
  // a malformed one.
  const at = Date.parse(movedAt ?? '')
  return Number.isNaN(at) ? null : at
}

/** Newest first. An undated move shows only in the longest period, at the end. */
export function movesInPeriod(moves: readonly Move[], days: MovePeriod, now: number): Move[] {
  // The longest period is taken to be the last entry, so MOVE_PERIODS has to stay in ascending
  // order.
  const isInPeriod = (at: number | null) => (at === null ? days === MOVE_PERIODS.at(-1) : at >= now - days * DAY_MS)
  return moves.filter(move => isInPeriod(movedAtMs(move))).sort((a, b) => (movedAtMs(b) ?? 0) - (movedAtMs(a) ?? 0))
}

export const cityOf = (label: string | null) => shortPlaceLabel(label) ?? 'Somewhere'
export const arrivalCityOf = (move: Move) => cityOf(move.toLabel ?? move.label)

export function agoLabel(at: number | null, now: number): string {
  if (at === null) return 'recently'
  const days = Math.floor((now - at) / DAY_MS)
  if (days < 1) return 'today'
  if (days < 2) return 'yesterday'
  // 13 days is the last count given in days; 14 reads as 2 weeks.
  return days < 14 ? `${days} days ago` : `${Math.round(days / 7)} weeks ago`
}

export const moveSentence = (move: Move, now: number) =>
  `${cityOf(move.fromLabel)} to ${arrivalCityOf(move)} · ${agoLabel(movedAtMs(move), now)}`
