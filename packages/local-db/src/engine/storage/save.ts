import { type DatabaseFiles, type FileNode, pathOf } from './database-files.ts'
import { type FileContents, PIECE_BYTES, pieceBytes, pieceCount, wholeFile } from './file-contents.ts'
import type { SavedEntry } from './saved-store.ts'

/** When more of a file than this lies in pieces beside it, it is saved whole: reading it back takes less time then. */
const MAX_SHARE_IN_PIECES = 0.25

/** The paths in the store, each with the pieces that were saved after the file as a whole, and that go over it. */
export type StoredPaths = Map<string, ReadonlySet<number>>

const PIECE_KEY = /^(.*)@(\d+)$/
export const pieceKey = (path: string, index: number | string) => `${path}@${index}`

export function readKey(key: string): { path: string; piece: number | null } {
  const match = PIECE_KEY.exec(key)
  return match ? { path: match[1]!, piece: Number(match[2]) } : { path: key, piece: null }
}

/** What brings the store to where the files are now: first the removals, then the entries. */
export interface Save {
  removals: { path: string; hasPieces: boolean }[]
  entries: [key: string, entry: SavedEntry][]
  /** What the store has once this is saved. */
  stored: StoredPaths
  /** After a failure: leaves it to the next save. */
  giveBack(): void
}

/** Takes all that changed, as it is at this instant. */
export function takeSave(files: DatabaseFiles, storedBefore: StoredPaths): Save {
  const removed = [...files.removed]
  const changed = [...files.changed].map(node => ({ node, ...takeChanges(node.file) }))
  files.removed.clear()
  files.changed.clear()

  const stored: StoredPaths = new Map(storedBefore)
  const removals: Save['removals'] = []
  const entries: Save['entries'] = []
  const remove = (path: string) => {
    const pieces = stored.get(path)
    if (pieces) removals.push({ path, hasPieces: pieces.size > 0 })
    stored.delete(path)
  }

  removed.forEach(remove)
  for (const { node, pieces, remade } of changed) {
    const path = pathOf(node)
    const add = (key: string, contents?: SavedEntry['contents']) =>
      entries.push([key, { timestamp: new Date(node.mtime), mode: node.mode, ...(contents && { contents }) }])
    const { file } = node
    if (!file) {
      add(path)
      stored.set(path, new Set())
      continue
    }
    const before = remade ? undefined : stored.get(path)
    const toSave = before ? pieces : piecesInMemory(file)
    const beside = new Set([...(before ?? []), ...toSave])
    const isWhole =
      file.size <= PIECE_BYTES ||
      beside.size > pieceCount(file) * MAX_SHARE_IN_PIECES ||
      (!before && file.stored !== null)
    if (!before || isWhole) remove(path)
    if (isWhole) {
      add(path, file.size <= PIECE_BYTES ? pieceBytes(file, 0) : wholeFile(file))
      stored.set(path, new Set())
    } else {
      if (!before) add(path, new Uint8Array())
      for (const index of toSave) add(pieceKey(path, index), pieceBytes(file, index))
      stored.set(path, beside)
    }
  }

  return {
    removals,
    entries,
    stored,
    giveBack() {
      for (const path of removed) files.removed.add(path)
      for (const { node, pieces, remade } of changed) {
        if (!isThere(node)) continue
        files.changed.add(node)
        if (!node.file) continue
        node.file.changed = new Set([...node.file.changed, ...pieces])
        node.file.remade ||= remade
      }
    },
  }
}

function takeChanges(file: FileContents | undefined): { pieces: ReadonlySet<number>; remade: boolean } {
  if (!file) return { pieces: new Set(), remade: false }
  const { changed: pieces, remade } = file
  file.changed = new Set()
  file.remade = false
  return { pieces, remade }
}

/** The others are zeros, or lie in the store. */
const piecesInMemory = (file: FileContents) => [...file.pieces.keys()].filter(index => file.pieces[index])

const isThere = (node: FileNode) => node.parent.contents[node.name] === node
