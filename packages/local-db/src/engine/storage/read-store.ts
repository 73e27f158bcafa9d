/*
 * Turns a store's entries into files ready to mount, with a record of the pieces that lie beside
 * each. Entries are read in one transaction and lose the database's name from their keys; whole
 * files are then built first and the pieces laid over them.
 */
import type { SavedFile } from './database-files.ts'
import { canReadWhenNeeded, overlayPiece, storedFile } from './file-contents.ts'
import { readKey, type StoredPaths } from './save.ts'
import { answerOf, FILE_DATA, type SavedEntry } from './saved-store.ts'

export interface StoredFiles {
  /** Directories before what is in them. */
  files: SavedFile[]
  storedPaths: StoredPaths
}

export async function readStore(store: IDBDatabase): Promise<StoredFiles> {
  const entries = store.transaction(FILE_DATA).objectStore(FILE_DATA)
  // Both requests are made before the first wait, in one transaction, so key and value at the same
  // index belong together.
  const [keys, values] = await Promise.all([answerOf(entries.getAllKeys()), answerOf<SavedEntry[]>(entries.getAll())])
  return assembleFiles(values.map((entry, i) => [String(keys[i]).slice(store.name.length), entry]))
}

/** Makes files of a store's entries, which come in key order. In a worker, large files are read when they are needed. */
export async function assembleFiles(entries: [key: string, entry: SavedEntry][]): Promise<StoredFiles> {
  const files = new Map<string, SavedFile>()
  const storedPaths = new Map<string, Set<number>>()
  const pieces: { path: string; index: number; contents: Uint8Array }[] = []
  for (const [key, { mode, timestamp, contents }] of entries) {
    const { path, piece } = readKey(key)
    if (piece !== null) {
      pieces.push({ path, index: piece, contents: contents as Uint8Array })
      continue
    }
    // An empty array is truthy, so an empty file still gets contents here; only an entry without
    // any becomes a directory.
    const file = contents && storedFile(await readable(contents))
    files.set(path, { path, mode, modifiedAt: timestamp.getTime(), ...(file && { file }) })
    storedPaths.set(path, new Set())
  }
  for (const { path, index, contents } of pieces) {
    // A piece relies on an entry for its file. takeSave adds one, if need be empty, before it
    // saves pieces alone.
    overlayPiece(files.get(path)!.file!, index, contents)
    storedPaths.get(path)!.add(index)
  }
  return { files: [...files.values()], storedPaths }
}

const readable = async (contents: Uint8Array | Blob) =>
  contents instanceof Blob && !canReadWhenNeeded ? new Uint8Array(await contents.arrayBuffer()) : contents
