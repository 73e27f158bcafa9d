/*
 * Compares a snapshot with the entries of a store, going from cheap checks to costly ones: the
 * number of files, then keys, modes and times, then sizes, and last the bytes. A difference ends
 * the work after the group of files in which it was found.
 */
import type { SavedEntry } from '../../saved-store.ts'
import type { Snapshot, SnapshotEntry } from './capture-storage.ts'

const CHUNK_BYTES = 4 * 1024 * 1024
/**
 * With two chunks of 4 MiB for each of 8 files, about 64 MiB are compared at a time.
 */
const AT_A_TIME = 8

/** Whether what was read from a store, in key order, is exactly what a snapshot has. */
export async function equalFiles(
  expected: Snapshot['files'],
  keys: readonly IDBValidKey[],
  values: readonly SavedEntry[],
  storeName: string,
): Promise<boolean> {
  if (keys.length !== expected.length) return false
  for (let first = 0; first < expected.length; first += AT_A_TIME) {
    const group = expected.slice(first, first + AT_A_TIME)
    const matches = await Promise.all(
      group.map(([path, entry], i) => {
        const value = values[first + i]
        return keys[first + i] === storeName + path && value !== undefined && equalEntries(entry, value)
      }),
    )
    if (matches.includes(false)) return false
  }
  return true
}

async function equalEntries(expected: SnapshotEntry, found: SavedEntry): Promise<boolean> {
  if (expected.mode !== found.mode || expected.timestamp.getTime() !== found.timestamp.getTime()) return false
  // An entry without contents equals only another without. An empty blob still counts as contents.
  if (!expected.contents || !found.contents) return !expected.contents && !found.contents
  const [left, right] = [expected.contents, asBlob(found.contents)]
  if (left.size !== right.size) return false
  for (let at = 0; at < left.size; at += CHUNK_BYTES) {
    const [a, b] = await Promise.all([left, right].map(blob => blob.slice(at, at + CHUNK_BYTES).arrayBuffer()))
    if (!equalBytes(new Uint8Array(a!), new Uint8Array(b!))) return false
  }
  return true
}

const asBlob = (contents: Uint8Array<ArrayBuffer> | Blob) =>
  contents instanceof Blob ? contents : new Blob([contents])

/**
 * Looks only as far as `a` goes, so both must have the same length, which the comparison of sizes
 * ensures.
 */
const equalBytes = (a: Uint8Array, b: Uint8Array) => a.every((byte, i) => byte === b[i])
