import { sleep, type Stop, systemTime } from '@zenqo/contracts/time.ts'
import { createExclusiveSection } from '@zenqo/local-db/engine/exclusive-section.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import type { Match } from './best-matches.ts'
import { createSearchIndex } from './search-index.ts'
import { SEARCHED_TABLES } from './searched-tables.ts'
import type { Searched } from './searched.ts'
import { readTableStates } from './table-states.ts'

/** What can be searched in one open database. */
export interface SearchSession {
  find(searched: Searched, query: string, limit: number): Match[]
  /**
   * The ids of all rows in whose texts the query occurs, or with `isNamed`, in whose name each of its words begins one.
   * Null when they are more than `limit`, or when the table hasn't been read yet.
   */
  narrow(searched: Searched, query: string, limit: number, isNamed?: boolean): string[] | null
  /** Reads what was written since the last time. Default: to any of the searched tables. */
  refresh(tables?: readonly Searched[]): Promise<void>
  /** Notifies the listener whenever search results may have changed. */
  subscribe(listener: () => void): Stop
}

type Db = Pick<LocalDb, 'query'>

/** A database is open for one workspace. */
const sessions = new WeakMap<Db, SearchSession>()

/** The same one as long as the database is open. */
export function searchSession(db: Db, workspaceId: string): SearchSession {
  const session = sessions.get(db) ?? createSearchSession(db, workspaceId)
  sessions.set(db, session)
  return session
}

/** Between two reads while nobody searches: a screen's queries, which follow one another, get through in one go. */
const REST_MS = 25

const tablesOf = ({ table, dependsOn = [] }: Searched) => [table, ...dependsOn]

function createSearchSession(db: Db, workspaceId: string): SearchSession {
  const listeners = new Set<() => void>()
  const unhurried: Db = {
    async query(sql, params) {
      if (listeners.size === 0) await sleep(systemTime, REST_MS)
      return db.query(sql, params)
    },
  }
  const indexes = new Map(
    SEARCHED_TABLES.map(searched => [searched, createSearchIndex({ db: unhurried, workspaceId, kept: searched })]),
  )
  const refreshes = createExclusiveSection()

  /** What is written meanwhile makes another version, and is read the next time. */
  async function refresh(tables: readonly Searched[]) {
    const states = await readTableStates(db, tables.flatMap(tablesOf))
    for (const searched of tables) {
      const { blocks } = states.get(searched.table)!
      const version = String(tablesOf(searched).map(table => states.get(table)!.version))
      const hasChanged = await indexes.get(searched)!.refresh({ blocks, version })
      if (hasChanged) listeners.forEach(listener => listener())
    }
  }

  return {
    find: (searched, query, limit) => indexes.get(searched)!.find(query, limit),
    narrow: (searched, ...request) => indexes.get(searched)!.narrow(...request),
    refresh: (tables = SEARCHED_TABLES) => refreshes.run(() => refresh(tables)),
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}
