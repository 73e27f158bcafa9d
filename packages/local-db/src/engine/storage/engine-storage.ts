import type { Filesystem } from '@electric-sql/pglite/basefs'

/** Where an engine keeps its files. */
export interface EngineStorage {
  /** The files as the backend sees them. The engine itself decides when they are saved, by `flush`. */
  filesystem: Filesystem
  /** Stores what changed, all of it or nothing: the next start finds the database as it is now. */
  flush(): Promise<void>
  /** How long the backend's log is, which it goes through at the next start. */
  logBytes(): number
  close(): Promise<void>
}
