import { useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { useMemo } from 'react'
import { searchSession } from './search-session.ts'
import { searchedPeople } from './searched-tables.ts'
import { useFreshSearch } from './use-fresh-search.ts'

const PEOPLE = [searchedPeople]
/** With more matches than this, the database soon finds a page of them by itself. */
const MAX_PEOPLE = 500

/**
 * The ids of the people in whose names, addresses or position a text occurs, so that a query needn't look at everybody
 * at each key. Null when they are many, when that isn't known yet, and for an empty text.
 */
export function useFewPeople(text: string, isSearching: boolean): readonly string[] | null {
  const { lease, canRead } = useLease()
  const db = isSearching && canRead && lease ? lease.db : null
  const workspaceId = db?.admission.admission.workspaceId ?? ''
  const revision = useFreshSearch(db, workspaceId, PEOPLE)
  return useMemo(() => {
    // Until it has caught up with the mirror, the index may lack the very person who is looked for.
    if (!db || text === '' || revision.isReading) return null
    return searchSession(db, workspaceId).narrow(searchedPeople, text, MAX_PEOPLE)
  }, [db, workspaceId, text, revision])
}
