import type { Searched } from './searched.ts'
import type { Segment } from './segments.ts'
import { END, forEachMatch, textAt } from './text-column.ts'

export interface Match {
  id: string
  score: number
}

/** A match, and where its row lies. */
interface Found extends Match {
  segment: Segment
  row: number
}

/** The rows that match a query in lower case best, in their order. */
export function bestMatches({ texts }: Searched, segments: readonly Segment[], query: string, limit: number): Match[] {
  if (query.includes(END)) return []
  const best: Found[] = []
  const last = (): Found | undefined => best[limit - 1]
  const matchesElsewhere = (segment: Segment, row: number) =>
    texts.some(({ onlyRanks }, place) => !onlyRanks && textAt(segment.texts[place]!, row).includes(query))

  texts.forEach(({ scores, onlyRanks }, place) => {
    for (const segment of segments) {
      forEachMatch(segment.texts[place]!, query, { scores, least: last()?.score ?? 0 }, (row, score) => {
        const worst = last()
        if (worst && !comesBefore(segment, row, score, worst)) return
        if (onlyRanks && !matchesElsewhere(segment, row)) return
        enter(best, { id: textAt(segment.ids, row), score, segment, row })
        best.splice(limit)
      })
    }
  })
  return best.map(({ id, score }) => ({ id, score }))
}

/** Puts a match in its place, unless its row is there with one that is as good. */
function enter(best: Found[], found: Found) {
  const known = best.findIndex(({ id }) => id === found.id)
  if (known !== -1) {
    if (best[known]!.score >= found.score) return
    best.splice(known, 1)
  }
  const place = best.findIndex(other => comesBefore(found.segment, found.row, found.score, other))
  best.splice(place === -1 ? best.length : place, 0, found)
}

/** It takes no `Found`: of a hundred thousand matches, few are worth making one. */
function comesBefore(segment: Segment, row: number, score: number, other: Found): boolean {
  if (score !== other.score) return score > other.score
  for (let place = 0; place < segment.order.length; place++) {
    const own = segment.order[place]![row]!
    const others = other.segment.order[place]![other.row]!
    if (own !== others) return own > others
  }
  return textAt(segment.ids, row) < other.id
}
