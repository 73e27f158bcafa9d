import { idAcquisitions, relatedAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useQueryAcquisitions } from '@zenqo/hooks/live-read/use-query-acquisitions.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { decodeMember, listGroupMembers } from './member-queries.ts'

/** All members of a group. Missing contacts are acquired only for the visible ones. */
export function useGroupMembers(groupId: string, visibleCount = 61, visibleOffset = 0) {
  const read = useRows(scope => listGroupMembers(groupId, scope), {
    acquisitions: [
      ...idAcquisitions('contact_lists', [groupId]),
      ...relatedAcquisitions('contact_list_members', 'list_id', [groupId]),
    ],
    transform: rows => rows.map(decodeMember),
  })
  const missing = read.data
    .slice(visibleOffset, visibleOffset + visibleCount)
    .filter(({ memberStatus }) => memberStatus === 'unavailable_contact')
    .map(({ contactId }) => contactId)
  const contacts = useQueryAcquisitions(idAcquisitions('contacts', missing))
  return {
    members: read.data,
    total: read.data.length,
    isLoading: read.isLoading,
    isAcquiring: read.isAcquiring || contacts.isLoading,
    error: read.error ?? contacts.error,
    retry() {
      contacts.retry()
      return read.refetch()
    },
  }
}
