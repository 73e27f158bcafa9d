import { sleep, systemTime } from '@zenqo/contracts/time.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { useEffect, useState } from 'react'
import { searchSession } from './search-session.ts'
import { SEARCHED_TABLES } from './searched-tables.ts'
import type { Searched } from './searched.ts'

/** A new object whenever a search may find something else. */
export interface Revision {
  /** Whether what the mirror holds is still being read. */
  isReading: boolean
}

const READING: Revision = { isReading: true }
const NO_DATABASE: Revision = { isReading: false }
const PAUSE_MS = 1000

/** Keeps what is found in some tables, by default in all, up to date with the mirror while a search is open. */
export function useFreshSearch(
  db: AdmittedDb | null,
  workspaceId: string,
  tables: readonly Searched[] = SEARCHED_TABLES,
): Revision {
  const [revision, setRevision] = useState(READING)
  useEffect(() => {
    if (!db) return
    const session = searchSession(db, workspaceId)
    const leave = session.subscribe(() => setRevision(last => ({ ...last })))
    const controller = new AbortController()
    const follow = async () => {
      for (;;) {
        // What fails to be read is tried again in a moment.
        await session.refresh(tables).catch(() => {})
        setRevision(last => (last.isReading ? { isReading: false } : last))
        await sleep(systemTime, PAUSE_MS, controller.signal)
      }
    }
    follow().catch(() => {})
    return () => {
      leave()
      controller.abort()
    }
  }, [db, workspaceId, tables])
  return db ? revision : NO_DATABASE
}
