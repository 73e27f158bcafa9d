import { PGlite } from '@electric-sql/pglite'
import type { EmbeddedEngine } from '../../../embedded-engine.ts'
import type { SavedEntry } from '../../saved-store.ts'
import { storageFailure } from '../storage-failure.ts'

/** Up to this size the store keeps bytes beside their key. Larger files are blobs, which are read when they are needed. */
const BLOB_FROM_BYTES = 65_536

/** The files of an engine's data directory as entries of a saved store, directories before what is in them. */
export function captureFiles({ files: FS }: Pick<EmbeddedEngine, 'files'>): [path: string, entry: SavedEntry][] {
  const entriesIn = (folder: string): [string, SavedEntry][] =>
    FS.readdir(PGlite.paths.PGDATA + folder)
      .filter((name: string) => name !== '.' && name !== '..')
      .flatMap((name: string) => {
        const path = `${folder}/${name}`
        const { mode, mtime } = FS.stat(PGlite.paths.PGDATA + path)
        const timestamp = new Date(mtime)
        if (FS.isDir(mode)) return [[path, { timestamp, mode }], ...entriesIn(path)]
        if (!FS.isFile(mode)) throw storageFailure('The converted database has an unsupported filesystem entry.')
        const bytes = FS.readFile(PGlite.paths.PGDATA + path).slice()
        return [[path, { timestamp, mode, contents: bytes.length < BLOB_FROM_BYTES ? bytes : new Blob([bytes]) }]]
      })
  return entriesIn('')
}
