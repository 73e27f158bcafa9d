import type { Row } from '@zenqo/local-db/engine/engine.ts'
import type { Searched } from './searched.ts'
import { rowAt, type SearchedSegment } from './searched-segment.ts'
import { END, forEachMatch, textAt, wordsOf } from './text-column.ts'

export interface Match {
  id: string
  score: number
  row: Row
}

/** A match, and where its row lies. */
interface Found extends Omit<Match, 'row'> {
  segment: SearchedSegment
  place: number
}

/** The rows that match a query in lower case best, in their order. */
export function bestMatches(
  searched: Searched,
  segments: readonly SearchedSegment[],
  query: string,
  limit: number,
): Match[] {
  if (query.includes(END)) return []
  const { texts } = searched
  const best: Found[] = []
  const last = (): Found | undefined => best[limit - 1]
  const matchesElsewhere = (segment: SearchedSegment, place: number) =>
    texts.some(({ onlyRanks }, column) => !onlyRanks && textAt(segment.texts[column]!, place).includes(query))

  texts.forEach(({ scores, onlyRanks, isName }, column) => {
    const forEach = isName ? forEachNamed : forEachMatch
    for (const segment of segments) {
      forEach(segment.texts[column]!, query, { scores, least: last()?.score ?? 0 }, (place, score) => {
        const worst = last()
        if (worst && !comesBefore(segment, place, score, worst)) return
        if (onlyRanks && !matchesElsewhere(segment, place)) return
        enter(best, { id: textAt(segment.ids, place), score, segment, place })
        best.splice(limit)
      })
    }
  })
  return best.map(({ id, score, segment, place }) => ({ id, score, row: rowAt(searched, segment, place) }))
}

/** As `forEachMatch`, for texts that are names. */
const forEachNamed: typeof forEachMatch = (column, query, options, onMatch) => {
  const starts = wordsOf(query).map(word => ` ${word}`)
  const rarest = starts.reduce((left, right) => (right.length > left.length ? right : left))
  forEachMatch(column, rarest, options, (row, score) => {
    const name = textAt(column, row)
    if (starts.every(start => name.includes(start))) onMatch(row, score)
  })
}

/**
 * The ids of all rows in whose texts a query in lower case occurs; null when they are more than `limit`. With `isNamed`,
 * only of those in whose name each of its words begins one.
 */
export function idsWith(
  { texts: searched }: Searched,
  segments: readonly SearchedSegment[],
  query: string,
  limit: number,
  isNamed: boolean,
): string[] | null {
  const found = new Set<string>()
  for (const { ids, texts } of segments) {
    texts.forEach((column, index) => {
      const isName = searched[index]?.isName ?? false
      if (isNamed && !isName) return
      const forEach = isName ? forEachNamed : forEachMatch
      forEach(column, query, { scores: { within: 1 }, least: 1 }, place => found.add(textAt(ids, place)))
    })
    if (found.size > limit) return null
  }
  return [...found]
}

/** Puts a match where it belongs, unless its row is there with one that is as good. */
function enter(best: Found[], found: Found) {
  const known = best.findIndex(({ id }) => id === found.id)
  if (known !== -1) {
    if (best[known]!.score >= found.score) return
    best.splice(known, 1)
  }
  const next = best.findIndex(other => comesBefore(found.segment, found.place, found.score, other))
  best.splice(next === -1 ? best.length : next, 0, found)
}

/** It takes no `Found`: of a hundred thousand matches, few are worth making one. */
function comesBefore(segment: SearchedSegment, place: number, score: number, other: Found): boolean {
  if (score !== other.score) return score > other.score
  for (let key = 0; key < segment.order.length; key++) {
    const own = segment.order[key]![place]!
    const others = other.segment.order[key]![other.place]!
    if (own !== others) return own > others
  }
  return textAt(segment.ids, place) < other.id
}
