import { createReadStream } from 'node:fs'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { EmbeddedEngine, type EmbeddedEngineOptions } from '../embedded-engine.ts'
import type { Extensions } from '../engine.ts'
import { createMemoryStorage } from '../storage/memory-storage.ts'
import { unpackNewDatabase } from '../storage/new-database.ts'

const NEW_DATABASE = join(import.meta.dirname, '../../../dist/new-database.bin')

/** The real database, new and in memory, within a fraction of a second. For tests in Node. */
export function openTestEngine<E extends Extensions>(options: EmbeddedEngineOptions<E> = {}) {
  return EmbeddedEngine.create({ storage: createMemoryStorage(readNewDatabase), ...options })
}

export const readNewDatabase = () =>
  unpackNewDatabase(
    Readable.toWeb(createReadStream(NEW_DATABASE)) as globalThis.ReadableStream<Uint8Array<ArrayBuffer>>,
  )
