import { type DatabaseFiles, type FileNode, pathOf } from './database-files.ts'
import { type FileContents, pieceBytes, pieceCount, wholeFile } from './file-contents.ts'
import type { SavedEntry } from '../saved-store.ts'

/**
 * What changed in a large file is saved in pieces beside it. Pieces are all read at every start, and a whole file only
 * when it is needed: so when there are more pieces than this, and more than this share of the file, it is saved again.
 */
const MANY_PIECES = 16
const LARGE_SHARE = 0.1
/** A new file of which no more than this has been written is saved in pieces alone, such as a segment of the log. */
const SPARSE_SHARE = 0.25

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

/** Written with every checkpoint. */
const CONTROL_FILE = '/global/pg_control'
/** The backend writes it at every start, after removing the one that it finds. */
const CATALOG_CACHE = 'pg_internal.init'
const isTableFile = (path: string) => path.startsWith('/base/') || path.startsWith('/global/')

/**
 * Takes what changed, as it is at this instant. Changes to tables are in the log, from which the backend repeats them at
 * its next start; as on a disk, the files of the tables themselves need only be saved with the next checkpoint.
 */
export function takeSave(files: DatabaseFiles, storedBefore: StoredPaths): Save {
  const control = files.find(CONTROL_FILE)
  const isCheckpoint = control !== undefined && files.changed.has(control)
  const isDue = (path: string) => isCheckpoint || !isTableFile(path)
  const removed = [...files.removed].filter(isDue)
  const nodes = [...files.changed].filter(node => isDue(pathOf(node)))
  for (const path of removed) files.removed.delete(path)
  for (const node of nodes) files.changed.delete(node)
  const changed = nodes.filter(node => node.name !== CATALOG_CACHE).map(node => ({ node, ...takeChanges(node.file) }))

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
    const storedPieces = remade ? undefined : stored.get(path)
    const isStored = storedPieces !== undefined
    const piecesToSave = isStored ? pieces : piecesInMemory(file)
    const allPieces = new Set([...(storedPieces ?? []), ...piecesToSave])
    const isSavedWhole = needsWholeSave(file, allPieces.size, isStored)
    if (!isStored || isSavedWhole) remove(path)
    if (isSavedWhole) {
      add(path, pieceCount(file) <= 1 ? pieceBytes(file, 0) : wholeFile(file))
      stored.set(path, new Set())
    } else {
      if (!isStored) add(path, new Uint8Array())
      for (const index of piecesToSave) add(pieceKey(path, index), pieceBytes(file, index))
      stored.set(path, allPieces)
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

/** Whether a file is saved as a whole. `pieces`: how many the store would have of it otherwise. */
function needsWholeSave(file: FileContents, pieces: number, isStored: boolean): boolean {
  const count = pieceCount(file)
  if (count <= 1) return true
  if (isStored) return pieces > Math.max(MANY_PIECES, count * LARGE_SHARE)
  // A file that was cut may have bytes that are nowhere but in the store.
  return pieces > count * SPARSE_SHARE || file.stored !== null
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
