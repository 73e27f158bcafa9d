import type { Filesystem } from '@electric-sql/pglite/basefs'

/** Where an engine keeps its files. */
export interface EngineStorage {
  /** The files as the backend sees them. The engine itself decides when they are saved, by `flush`. */
  filesystem: Filesystem
  /** Stores what changed, all of it or nothing. */
  flush(): Promise<void>
  close(): Promise<void>
}
