import { createFileStore } from './file-store.ts'
import { createMemoryStore, type KeyValueStore } from './key-value-store.ts'

export interface MacStorage {
  durable: KeyValueStore
  /** What the LinkedIn engine keeps. */
  engine: { persistent: KeyValueStore }
  /** Lost when the host exits. */
  ephemeral: KeyValueStore
}

export function createMacStorage(directory: string): MacStorage {
  const durable = createFileStore(directory)
  return { durable, engine: { persistent: durable }, ephemeral: createMemoryStore() }
}
