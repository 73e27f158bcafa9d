import { bestMatches, idsWith, type Match } from './best-matches.ts'
import { countSegments, readFingerprints, readSegment, type Segment, type Source } from './segments.ts'
import type { TableState } from './table-states.ts'

/** As many as take the database about as long as reading one segment. */
const FINGERPRINTS_A_READ = 8

/**
 * Keeps the searched texts of a table in memory: looking through a hundred thousand rows at each key would take the
 * database too long.
 */
export interface SearchIndex {
  /** Reads the segments that have changed. Returns whether there were any. One call at a time. */
  refresh(table: TableState): Promise<boolean>
  find(query: string, limit: number): Match[]
  /** The ids of all rows in whose texts the query occurs. Null when they are more than `limit`, or before the first refresh. */
  narrow(query: string, limit: number): string[] | null
}

export function createSearchIndex(source: Source): SearchIndex {
  const segments: Segment[] = []
  let knownVersion: string | null = null

  async function refresh({ blocks, version }: TableState) {
    if (version === knownVersion) return false
    const count = countSegments(blocks)
    let hasChanged = segments.splice(count).length > 0
    for await (const number of outdated(count)) {
      segments[number] = await readSegment(source, number)
      hasChanged = true
    }
    knownVersion = version
    return hasChanged
  }

  async function* outdated(count: number) {
    const known = segments.length
    for (let first = 0; first < known; first += FINGERPRINTS_A_READ) {
      const fingerprints = await readFingerprints(source, first, Math.min(FINGERPRINTS_A_READ, known - first))
      for (const [place, fingerprint] of fingerprints.entries()) {
        if (fingerprint !== segments[first + place]!.fingerprint) yield first + place
      }
    }
    for (let number = known; number < count; number++) yield number
  }

  return {
    refresh,
    find: (query, limit) => bestMatches(source.searched, segments, query, limit),
    narrow: (query, limit) => (knownVersion === null ? null : idsWith(segments, query, limit)),
  }
}
