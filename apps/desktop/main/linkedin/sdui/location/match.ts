import type { GeoResolution } from '@zenqo/contracts/linkedin/atomic-read/results.ts'
import type { TypeaheadRow } from './rows.ts'

const MIN_CONFIDENCE = 0.75
const MAX_LOCATION_CANDIDATES = 25

export function matchLocation(query: string, rows: readonly TypeaheadRow[]): GeoResolution {
  const wanted = normalizeLabel(query)
  const scored = rows.map(row => ({ ...row, confidence: scoreLabel(wanted, normalizeLabel(row.label)) }))
  const bestScore = scored.reduce((best, { confidence }) => Math.max(best, confidence), MIN_CONFIDENCE)
  const [best, ...ties] = scored.filter(({ confidence }) => confidence === bestScore)
  if (!wanted || !best) return { kind: 'miss' }
  if (ties.length === 0) return { kind: 'resolved', ...best }
  return { kind: 'ambiguous', candidates: [best, ...ties].slice(0, MAX_LOCATION_CANDIDATES) }
}

/** Takes normalised texts. "london, united kingdom" matches "london, england, united kingdom" with 0.9. */
export function scoreLabel(query: string, label: string): number {
  if (label === '') return 0
  if (label === query) return 1
  const [queryPlace, ...queryRegions] = piecesOf(query)
  const [place = '', ...regions] = piecesOf(label)
  if (queryRegions.length > 0 && place === queryPlace) return isSubsequence(queryRegions, regions) ? 0.9 : 0
  return place === query || place.startsWith(`${query} `) ? MIN_CONFIDENCE : 0
}

const normalizeLabel = (text: string) => text.trim().toLowerCase().replace(/\s+/g, ' ')

const piecesOf = (text: string) => text.split(',').flatMap(piece => piece.trim() || [])

function isSubsequence(wanted: readonly string[], pieces: readonly string[]): boolean {
  let matched = 0
  for (const piece of pieces) if (piece === wanted[matched]) matched += 1
  return matched === wanted.length
}
