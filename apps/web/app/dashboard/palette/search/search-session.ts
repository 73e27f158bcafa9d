import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { createSearchIndex, type SearchIndex } from './search-index.ts'
import { searchedCompanies } from './searched-companies.ts'
import { searchedPeople } from './searched-people.ts'
import { searchedThreads } from './searched-threads.ts'
import { searchedFeed, searchedNotes, searchedTasks } from './searched-work.ts'

/** What can be searched in one open database. */
export interface SearchSession {
  people: SearchIndex
  companies: SearchIndex
  threads: SearchIndex
  tasks: SearchIndex
  notes: SearchIndex
  feed: SearchIndex
}

const sessions = new WeakMap<object, SearchSession>()

/** The same one as long as the database is open. */
export function searchSession(db: Pick<LocalDb, 'query'>, workspaceId: string): SearchSession {
  let session = sessions.get(db)
  if (!session) {
    session = {
      people: createSearchIndex(db, workspaceId, searchedPeople),
      companies: createSearchIndex(db, workspaceId, searchedCompanies),
      threads: createSearchIndex(db, workspaceId, searchedThreads),
      tasks: createSearchIndex(db, workspaceId, searchedTasks),
      notes: createSearchIndex(db, workspaceId, searchedNotes),
      feed: createSearchIndex(db, workspaceId, searchedFeed),
    }
    sessions.set(db, session)
  }
  return session
}

/** Brings every index up to date, one after another. To call when someone is about to search. */
export async function refreshSearch(db: Pick<LocalDb, 'query'>, workspaceId: string): Promise<void> {
  for (const index of Object.values(searchSession(db, workspaceId)) as SearchIndex[]) await index.refresh()
}
