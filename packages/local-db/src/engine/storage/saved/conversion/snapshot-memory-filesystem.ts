/*
 * Fills an in-memory filesystem from a snapshot when the older engine first syncs its files.
 * Entries are written one after another below the data directory, and one with an unsupported path
 * or type makes the start fail.
 */
import { MemoryFS } from 'released-engine'
import { PGDATA } from 'released-engine/basefs'
import type { Snapshot } from './capture-storage.ts'

const TYPE_BITS = 0o170_000
const DIRECTORY = 0o040_000
const REGULAR_FILE = 0o100_000

/** The older engine's files in memory, which begin as what it once saved. */
export function snapshotMemoryFilesystem(files: Snapshot['files']): MemoryFS {
  class SnapshotFilesystem extends MemoryFS {
    override async initialSyncFs() {
      if (!this.pg) throw new Error('The snapshot filesystem is not initialized')
      const { FS } = this.pg.Module
      FS.mkdirTree(PGDATA)
      for (const [path, { mode, timestamp, contents }] of files) {
        // Allows `/base/1` but not `/base/../x`, so that nothing is written outside the data
        // directory.
        if (!/^(\/(?!\.\.?(\/|$))[^/]*)+$/.test(path)) {
          throw new Error('The saved filesystem contains an unsupported path')
        }
        const place = PGDATA + path
        const type = mode & TYPE_BITS
        if (type === DIRECTORY) FS.mkdirTree(place)
        else if (type !== REGULAR_FILE) throw new Error('The saved filesystem contains an unsupported entry')
        else if (!contents) throw new Error('The saved filesystem is missing file contents')
        else FS.writeFile(place, new Uint8Array(await contents.arrayBuffer()), { canOwn: true })
        FS.chmod(place, mode)
        // Comes after the contents, since writing them sets a new time.
        FS.utime(place, timestamp.getTime(), timestamp.getTime())
      }
    }
  }
  return new SnapshotFilesystem()
}
