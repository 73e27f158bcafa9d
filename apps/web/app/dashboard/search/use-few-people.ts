import { useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { useMemo } from 'react'
import { searchSession } from './search-session.ts'
import { searchedPeople } from './searched-tables.ts'
import { useFreshSearch } from './use-fresh-search.ts'

const PEOPLE = [searchedPeople]
/** With more matches than this, the database soon finds a page of them by itself. */
const MAX_PEOPLE = 500

/** Ids, so that a query needn't look at everybody at each key. Null when they are many, or when that isn't known yet. */
export interface FewPeople {
  /** In whose names, addresses or position the text occurs. */
  matching: readonly string[] | null
  /** All in whose names each of its words begins one, and perhaps others. */
  named: readonly string[] | null
}

const UNKNOWN: FewPeople = { matching: null, named: null }

/** The people whom a text can mean; for an empty text they are unknown. */
export function useFewPeople(text: string, isSearching: boolean): FewPeople {
  const { lease, canRead } = useLease()
  const db = isSearching && canRead && lease ? lease.db : null
  const workspaceId = db?.admission.admission.workspaceId ?? ''
  const revision = useFreshSearch(db, workspaceId, PEOPLE)
  return useMemo(() => {
    // Until it has caught up with the mirror, the index may lack the very person who is looked for.
    if (!db || text === '' || revision.isReading) return UNKNOWN
    const session = searchSession(db, workspaceId)
    const matching = session.narrow(searchedPeople, text, MAX_PEOPLE)
    return { matching, named: matching ?? session.narrow(searchedPeople, text, MAX_PEOPLE, true) }
  }, [db, workspaceId, text, revision])
}
