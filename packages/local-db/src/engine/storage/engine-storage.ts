import { MemoryFS } from '@electric-sql/pglite'
import type { Filesystem } from '@electric-sql/pglite/basefs'

/** Where an engine keeps its files. */
export interface EngineStorage {
  /** The files as the backend sees them. The engine itself decides when they are saved, by `flush`. */
  filesystem: Filesystem
  /** Stores what changed, all of it or nothing. */
  flush(): Promise<void>
  close(): Promise<void>
}

/** Files that end with the engine. */
export function createMemoryStorage(): EngineStorage {
  return { filesystem: new MemoryFS(), flush: async () => {}, close: async () => {} }
}
