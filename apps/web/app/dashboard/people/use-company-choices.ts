import { decodeIdentityText } from '@zenqo/contracts/identity-text.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useIdentityDirectory } from '@zenqo/hooks/records/use-identity-directory.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import type { CompanyChoice } from './editor/editor-values.ts'

/** Every company of the user, by name, for linking a contact to. */
export function useCompanyChoices(enabled = true) {
  const directory = useIdentityDirectory('user_companies', enabled)
  const { data, isLoading, error } = useRows(
    ({ userId, workspaceId }) =>
      enabled
        ? sql<CompanyChoice>`
            SELECT global_company_id AS "globalCompanyId", COALESCE(company_name, '') AS name, industry,
              contact_count AS "contactCount"
            FROM user_companies
            WHERE user_id = ${userId} AND workspace_id = ${workspaceId} ORDER BY company_name, id`
        : null,
    { transform: rows => rows.map(decodeIdentityText) },
  )
  return { items: data, isLoading: isLoading || directory.loading, error: error ?? directory.error }
}
