import { countSegments, readFingerprints, type Segment, type Source } from './segments.ts'
import type { TableState } from './table-states.ts'

/** As many as take the database about as long as reading one segment. */
const FINGERPRINTS_A_READ = 8

/** What `read` makes of a table's segments. After a change only those that have changed are read again. */
export function createTableCopy<Kept extends Segment, From extends Source>(
  source: From,
  read: (source: From, segment: number) => Promise<Kept>,
) {
  const segments: Kept[] = []
  let knownVersion: string | null = null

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
    segments: segments as readonly Kept[],
    /** Whether the whole table has been read once. */
    isRead: () => knownVersion !== null,
    /**
     * Returns whether anything has changed. One call at a time. What an aborted one has read, the next one keeps.
     * `onRead` is called before each segment after the first, when those before it can be used.
     */
    async refresh({ blocks, version }: TableState, signal?: AbortSignal, onRead?: () => void): Promise<boolean> {
      if (version === knownVersion) return false
      const count = countSegments(blocks)
      let hasChanged = segments.splice(count).length > 0
      for await (const number of outdated(count)) {
        signal?.throwIfAborted()
        if (segments.length > 0) onRead?.()
        segments[number] = await read(source, number)
        hasChanged = true
      }
      knownVersion = version
      return hasChanged
    },
  }
}
