import { canReadWhenNeeded, overlayPiece, storedFile } from './file-contents.ts'
import type { SavedFile } from './database-files.ts'
import { readKey, type Save, type StoredPaths } from './save.ts'
import type { SavedEntry } from '../saved-store.ts'

/** What lasts. */
export interface FileStore {
  /** In key order. */
  read(): Promise<[key: string, entry: SavedEntry][]>
  /** All of it or nothing, as it is at the moment of the call. */
  write(save: Save): Promise<void>
  close(): void
}

export interface StoredFiles {
  /** Directories before what is in them. */
  files: SavedFile[]
  storedPaths: StoredPaths
}

/**
 * The backend stands still for every read that it needs, and a start needs most small files: those of the catalog. So
 * they are read beforehand, all at once, while its program is made ready.
 */
const SMALL_BYTES = 512 * 1024

/** Makes files of a store's entries. In a worker, large files are read when they are needed. */
export async function assembleFiles(entries: [key: string, entry: SavedEntry][]): Promise<StoredFiles> {
  const files = new Map<string, SavedFile>()
  const storedPaths = new Map<string, Set<number>>()
  const pieces: { path: string; index: number; contents: Uint8Array<ArrayBuffer> }[] = []
  const read = await Promise.all(entries.map(([, { contents }]) => contents && readable(contents)))
  for (const [at, [key, { mode, timestamp }]] of entries.entries()) {
    const contents = read[at]
    const { path, piece } = readKey(key)
    if (piece !== null) {
      pieces.push({ path, index: piece, contents: contents as Uint8Array<ArrayBuffer> })
      continue
    }
    const file = contents && storedFile(contents)
    files.set(path, { path, mode, modifiedAt: timestamp.getTime(), ...(file && { file }) })
    storedPaths.set(path, new Set())
  }
  for (const { path, index, contents } of pieces) {
    overlayPiece(files.get(path)!.file!, index, contents)
    storedPaths.get(path)!.add(index)
  }
  return { files: [...files.values()], storedPaths }
}

const readable = async (contents: Uint8Array<ArrayBuffer> | Blob) =>
  contents instanceof Blob && (contents.size <= SMALL_BYTES || !canReadWhenNeeded)
    ? new Uint8Array(await contents.arrayBuffer())
    : contents
