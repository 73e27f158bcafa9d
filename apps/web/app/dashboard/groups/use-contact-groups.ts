import { idAcquisitions, relatedAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useQueryAcquisitions } from '@zenqo/hooks/live-read/use-query-acquisitions.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useMemo } from 'react'
import { contactGroupsDisplay, listContactGroupSnapshot } from './contact-groups.ts'

/** A person's groups. The memberships are acquired first, then the lists that they name. */
export function useContactGroups(contactId: string | null) {
  const memberships = useRows(scope => (contactId ? listContactGroupSnapshot(contactId, scope) : null), {
    acquisitions: [
      ...idAcquisitions('contacts', [contactId]),
      ...relatedAcquisitions('contact_list_members', 'contact_id', [contactId]),
    ],
  })
  const listIds = memberships.data.map(row => row.list_id)
  const lists = useQueryAcquisitions(idAcquisitions('contact_lists', listIds))
  const data = useMemo(() => contactGroupsDisplay(memberships.data), [memberships.data])
  const isAcquiring = memberships.isAcquiring || lists.isLoading
  return {
    data,
    isAcquiring,
    isLoading: memberships.isLoading || (data.length === 0 && isAcquiring),
    error: memberships.error ?? lists.error,
    refetch() {
      lists.retry()
      return memberships.refetch()
    },
  }
}
