import { type Company, companyDisplay } from '@zenqo/local-db/display/company.ts'
import { useMemo } from 'react'
import { relatedAcquisitions } from '../live-read/acquisition-descriptors.ts'
import { COMPANY_RECORD_SQL } from './record-queries.ts'
import { useScopedQuery } from './use-scoped-query.ts'

/** The user's record of a company, by its id in the catalog, or null while there is none to show. */
export function useCompanyRecord(globalCompanyId: string | null) {
  const query = useScopedQuery(
    COMPANY_RECORD_SQL,
    globalCompanyId,
    relatedAcquisitions('user_companies', 'global_company_id', [globalCompanyId]),
  )
  const [row] = query.data
  return { ...query, data: useMemo((): Company | null => (row ? companyDisplay(row) : null), [row]) }
}
