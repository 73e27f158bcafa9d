/*
 * Reads the people of the user's network who are tied to a company, in a growing window from the
 * first row. One statement delivers both the rows and the totals, each row is mapped to a display
 * shape, and the counts are held back until the contacts have been acquired once.
 */
import { decodeIdentityText } from '@zenqo/contracts/identity-text.ts'
import { relatedAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { inNetworkSql } from '@zenqo/hooks/records/network.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { columnsOf, type SelectedRow, sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import { contacts } from '@zenqo/local-db/schema/tables/people/contacts.ts'
import { useMemo, useState } from 'react'

const PAGE_SIZE = 200
/**
 * The alias "c" must match the one in the FROM clause below.
 */
const COLUMNS = columnsOf(
  contacts,
  [
    'id',
    'full_name',
    'photo_url',
    'current_title',
    'headline',
    'last_touch_at',
    'primary_email',
    'work_email',
    'personal_email',
  ],
  'c',
)

type PersonRow = SelectedRow<typeof COLUMNS> & { total_count: number; spoken_count: number }

/**
 * Window counts are worked out before LIMIT, so with 450 matches and a limit of 200 each of the
 * 200 rows carries a total of 450. Counting last_touch_at skips nulls, which leaves the people
 * with some contact history. The id as last sort key settles ties, so a larger limit extends the
 * same order. A match may come from the current company or from the other companies.
 */
const companyContactsSql = ({ userId, workspaceId }: AccountScope, companyId: string, limit: number) => sql<PersonRow>`
  SELECT ${COLUMNS}, count(*) OVER ()::int AS total_count, count(c.last_touch_at) OVER ()::int AS spoken_count
  FROM contacts AS c
  WHERE (c.current_company_gid = ${companyId} OR c.other_company_gids @> ARRAY[${companyId}::uuid])
    AND c.user_id = ${userId} AND c.workspace_id = ${workspaceId}
    AND c.is_archived = false AND c.is_self = false AND ${sqlText(inNetworkSql('c'))}
  ORDER BY c.last_touch_at DESC NULLS LAST, c.full_name, c.id LIMIT ${limit}`

export type CompanyPerson = ReturnType<typeof companyPerson>

const companyPerson = (row: PersonRow) =>
  decodeIdentityText({
    id: row.id,
    fullName: row.full_name,
    photoUrl: row.photo_url,
    title: row.current_title ?? row.headline,
    lastTouchAt: row.last_touch_at?.toISOString() ?? null,
    primaryEmail: row.primary_email,
    workEmail: row.work_email,
    personalEmail: row.personal_email,
  })

export type CompanyPeople = ReturnType<typeof useCompanyPeople>

/** The people of the user's network at a company. `counts` is null until all of them have arrived once. */
export function useCompanyPeople(companyId: string) {
  const [limit, setLimit] = useState(PAGE_SIZE)
  const { data, isLoading, isAcquiring, error, refetch } = useRows(
    scope => companyContactsSql(scope, companyId, limit),
    {
      acquisitions: relatedAcquisitions('contacts', 'current_company_gid', [companyId]),
      // Keeps the rows, and so the scroll position, while more are read.
      window: { key: companyId, offset: 0 },
    },
  )
  const [hasArrived, setArrived] = useState(false)
  // Sets state during render, which React allows for a component's own state; the hasArrived test
  // stops it from looping. Once set, later acquiring no longer hides the counts, though loading
  // and errors still do.
  if (!hasArrived && !isLoading && !isAcquiring && !error) setArrived(true)
  // The totals travel on the rows, so an empty result has no row to read them from and falls back
  // to 0.
  return {
    people: useMemo(() => data.map(companyPerson), [data]),
    counts:
      hasArrived && !isLoading && !error
        ? { total: data[0]?.total_count ?? 0, spoken: data[0]?.spoken_count ?? 0 }
        : null,
    isLoading,
    error,
    retry: refetch,
    // Raises 200 to 400 and reads again from the first row, not just the next page.
    showMore: () => setLimit(limit + PAGE_SIZE),
  }
}
