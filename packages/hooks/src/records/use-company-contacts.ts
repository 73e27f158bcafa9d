/*
 * Reads a company's people from the mirror, while asking for the two slices that the query joins:
 * the contacts and the user's record of the company.
 */
import { contactDisplay } from '@zenqo/local-db/display/contact.ts'
import { useMemo } from 'react'
import { relatedAcquisitions } from '../live-read/acquisition-descriptors.ts'
import { COMPANY_CONTACT_RECORDS_SQL } from './record-queries.ts'
import { useScopedQuery } from './use-scoped-query.ts'

export const MAX_COMPANY_CONTACTS = 120

/** The people of a company whom the user knows, those whom they met last first. */
export function useCompanyContacts(globalCompanyId: string | null, limit = 5) {
  // The limit becomes $4 and is kept between 1 and the maximum: 0 turns into 1, and 500 into 120.
  const query = useScopedQuery(
    COMPANY_CONTACT_RECORDS_SQL,
    globalCompanyId,
    [
      ...relatedAcquisitions('contacts', 'current_company_gid', [globalCompanyId]),
      ...relatedAcquisitions('user_companies', 'global_company_id', [globalCompanyId]),
    ],
    Math.min(MAX_COMPANY_CONTACTS, Math.max(1, limit)),
  )
  return { ...query, data: useMemo(() => query.data.map(contactDisplay), [query.data]) }
}
