/*
 * Joins three reads for the picker: the group directory, member counts and the person's
 * memberships. The counts depend on the directory, since only groups with a limit need one.
 */
import { idAcquisitions, relatedAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { listContactGroupMembership } from '../contact-groups.ts'
import { useGroupCounts } from '../use-group-counts.ts'
import { useGroupDirectory } from '../use-group-directory.ts'

/** The user's groups, the counts of those with a limit, and which of them a person is in. */
export function useGroupChoices(contactId: string) {
  const directory = useGroupDirectory()
  const limited = directory.items.filter(({ memberLimit }) => memberLimit !== null)
  const counting = useGroupCounts(limited.map(({ id }) => id))
  const membership = useRows(scope => listContactGroupMembership(contactId, scope), {
    acquisitions: [
      ...idAcquisitions('contacts', [contactId]),
      ...relatedAcquisitions('contact_list_members', 'contact_id', [contactId]),
    ],
  })
  const isPending = membership.isLoading || membership.isAcquiring || directory.isAcquiring
  // While a read is pending or has failed, a list missing from memberOf proves nothing. Picker
  // then passes undefined rather than false, and no row can be pressed.
  const membershipKnown = !isPending && !membership.error && !directory.error
  const memberOf = new Set(membership.data.map(row => row.list_id))
  return { directory, counting, membership, membershipKnown, memberOf }
}
