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

/** Makes files of a store's entries. In a worker, large files are read when they are needed. */
export async function assembleFiles(entries: [key: string, entry: SavedEntry][]): Promise<StoredFiles> {
  const files = new Map<string, SavedFile>()
  const storedPaths = new Map<string, Set<number>>()
  const pieces: { path: string; index: number; contents: Uint8Array<ArrayBuffer> }[] = []
  for (const [key, { mode, timestamp, contents }] of entries) {
    const { path, piece } = readKey(key)
    if (piece !== null) {
      pieces.push({ path, index: piece, contents: contents as Uint8Array<ArrayBuffer> })
      continue
    }
    const file = contents && storedFile(await readable(contents))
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
  contents instanceof Blob && !canReadWhenNeeded ? new Uint8Array(await contents.arrayBuffer()) : contents
