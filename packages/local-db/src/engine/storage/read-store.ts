import type { SavedFile } from './database-files.ts'
import { canReadWhenNeeded, overlayPiece, storedFile } from './file-contents.ts'
import { readKey, type StoredPaths } from './save.ts'
import { answerOf, FILE_DATA, type SavedEntry } from './saved-store.ts'

/** Everything that the store has, directories before what is in them. In a worker, large files are read when needed. */
export async function readStore(store: IDBDatabase): Promise<{ files: SavedFile[]; storedPaths: StoredPaths }> {
  const entries = store.transaction(FILE_DATA).objectStore(FILE_DATA)
  const [keys, values] = await Promise.all([answerOf(entries.getAllKeys()), answerOf<SavedEntry[]>(entries.getAll())])
  const files = new Map<string, SavedFile>()
  const piecesBeside = new Map<string, Set<number>>()
  const pieces: { path: string; index: number; contents: Uint8Array }[] = []
  for (const [i, { mode, timestamp, contents }] of values.entries()) {
    const { path, piece } = readKey(String(keys[i]).slice(store.name.length))
    if (piece !== null) {
      pieces.push({ path, index: piece, contents: contents as Uint8Array })
      continue
    }
    const file = contents && storedFile(await readable(contents))
    files.set(path, { path, mode, modifiedAt: timestamp.getTime(), ...(file && { file }) })
    piecesBeside.set(path, new Set())
  }
  for (const { path, index, contents } of pieces) {
    overlayPiece(files.get(path)!.file!, index, contents)
    piecesBeside.get(path)!.add(index)
  }
  return { files: [...files.values()], storedPaths: piecesBeside }
}

const readable = async (contents: Uint8Array | Blob) =>
  contents instanceof Blob && !canReadWhenNeeded ? new Uint8Array(await contents.arrayBuffer()) : contents
