import { useCallback } from 'react'
import { type Query, withQuery } from '../../navigation/addresses.ts'
import { INBOX_HREF } from '../../navigation/mail-address.ts'
import { useLocalRouter, useSearchParams } from '../../navigation/router.ts'

/** The inbox's query parameters, and a function that changes some without a new history entry. Null removes one. */
export function useEditSearch() {
  const { replace } = useLocalRouter()
  const search = useSearchParams()
  const editSearch = useCallback(
    (changes: Query) => {
      if (Object.entries(changes).every(([name, value]) => search.get(name) === value)) return
      replace(withQuery(INBOX_HREF, { ...Object.fromEntries(search), ...changes }), { scroll: false })
    },
    [search, replace],
  )
  return [search, editSearch] as const
}
