import { randomUUID } from 'node:crypto'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { writeDurably } from './durable-write.ts'
import type { KeyValueStore } from './key-value-store.ts'
import { readIfThere } from './read-if-there.ts'

/**
 * One file a key. The file calls block, so that two operations never interleave; a value is on the disk once its
 * promise settles.
 */
export function createFileStore(directory: string): KeyValueStore {
  const pathOf = (key: string) => join(directory, safeName(key))
  return {
    get: async key => readIfThere(pathOf(key))?.toString() ?? null,
    async set(key, value) {
      const target = pathOf(key)
      writeDurably(target, `${target}.${process.pid}.${randomUUID()}.tmp`, value)
    },
    remove: async key => rmSync(pathOf(key), { force: true }),
  }
}

/** "fleet:device-id" becomes "fleet_3adevice-id". */
function safeName(key: string) {
  return key.replace(/[^A-Za-z0-9.-]/g, unit => `_${unit.charCodeAt(0).toString(16)}`)
}
