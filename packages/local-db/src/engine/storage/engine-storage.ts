import type { Filesystem } from '@electric-sql/pglite/basefs'

/** Where an engine keeps its files. */
export interface EngineStorage {
  /** The files as the backend sees them. The engine itself decides when they are saved, by `flush`. */
  filesystem: Filesystem
  /** Stores what changed, all of it or nothing. */
  flush(): Promise<void>
  /** How long the backend's log is, which it goes through at the next start. */
  logBytes(): number
  /** Files of which so much changed piece by piece that the next start would read them faster if they were saved whole. */
  scatteredFiles(): string[]
  /** Has the next flush save a file whole. */
  saveWhole(path: string): void
  close(): Promise<void>
}
