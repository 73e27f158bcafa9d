import { idAcquisitions, relatedAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useMemo } from 'react'
import { listGroupCounts } from './data/directory-queries.ts'
import { completeMemberships, heldMembershipCoverage } from './data/membership-coverage.ts'

/** Member counts by group id. A group whose memberships are still arriving has none. */
export function useGroupCounts(ids: readonly string[] = []) {
  const { data, isLoading, isAcquiring, error, refetch } = useRows(
    scope => (ids.length > 0 ? listGroupCounts(scope, ids) : null),
    {
      acquisitions: [
        ...idAcquisitions('contact_lists', ids),
        ...relatedAcquisitions('contact_list_members', 'list_id', ids),
      ],
    },
  )
  const held = useRows(({ workspaceId }) => (ids.length > 0 ? heldMembershipCoverage(workspaceId, ids) : null))
  const receipts = held.data[0]?.coverage
  const counts = useMemo((): ReadonlyMap<string, number> => {
    if (isLoading || error) return new Map()
    const rowIds = data.map(({ id }) => id)
    const known = isAcquiring ? completeMemberships(rowIds, receipts ?? []) : new Set(rowIds)
    return new Map(data.filter(({ id }) => known.has(id)).map(row => [row.id, row.member_count]))
  }, [data, isLoading, isAcquiring, error, receipts])
  return {
    counts,
    isLoading: isLoading || isAcquiring,
    error: error ?? held.error,
    retry: () => Promise.all([refetch(), held.refetch()]),
  }
}
