/*
 * Reads a person in two steps, since the company to ask for is known only once the person's row is
 * there. The query joins both, so the company's fields fill in when its row arrives.
 */
import { type Contact, contactDisplay } from '@zenqo/local-db/display/contact.ts'
import { str } from '@zenqo/local-db/display/read-fields.ts'
import { useMemo } from 'react'
import { idAcquisitions, relatedAcquisitions } from '../live-read/acquisition-descriptors.ts'
import { useQueryAcquisitions } from '../live-read/use-query-acquisitions.ts'
import { CONTACT_RECORD_SQL } from './record-queries.ts'
import { useScopedQuery } from './use-scoped-query.ts'

/** A person with their company, or null while there is none to show. */
export function useContactRecord(id: string | null) {
  const query = useScopedQuery(CONTACT_RECORD_SQL, id, idAcquisitions('contacts', [id]))
  const [row] = query.data
  const data = useMemo((): Contact | null => (row ? contactDisplay(row) : null), [row])
  const companyId = row ? str(row, 'current_company_gid') : null
  // Until there is a row, the list holds a null instead of an id. `isLoading` below stays that of
  // the person's query, so a person is shown without waiting for the company.
  const company = useQueryAcquisitions(relatedAcquisitions('user_companies', 'global_company_id', [companyId]))
  return {
    ...query,
    data,
    error: query.error ?? company.error,
    refetch() {
      company.retry()
      return query.refetch()
    },
  }
}
