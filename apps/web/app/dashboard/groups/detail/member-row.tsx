/*
 * Draws one member as a row that can open a profile in the rail, gives details on hover and offers
 * removal. The display helpers derive the name, the second line and the known contact, and the
 * rail's state tells whether the row is selected. A successful removal leaves a toast whose Undo
 * adds the member again under the same id.
 */
import { useDispatchAddGroupMember, useDispatchRemoveGroupMember } from '@zenqo/hooks/local-actions/groups.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { RowActionSlot } from '@zenqo/ui/rows/row-action-slot.tsx'
import { RowOverflowMenu } from '@zenqo/ui/rows/row-overflow-menu.tsx'
import { memo, useState } from 'react'
import { toast } from 'sonner'
import { FEED_ROW, FeedRow } from '../../pieces/feed-row.tsx'
import { useBusy } from '../../pieces/use-busy.ts'
import { useContextPanelDispatch, useContextPanelState } from '../../rail/context-panel.tsx'
import { HoverContact } from '../../rail/hover.tsx'
import type { GroupMember } from '../data/member-queries.ts'
import type { IsCurrent } from '../data/use-scope-guard.ts'
import { ErrorLine } from '../list/error-line.tsx'
import { memberHeader, memberName, memberSubtitle, restoreInput } from './member-display.ts'

const SOURCE = 'group-row'

export interface MemberRowProps {
  member: GroupMember
  groupId: string
  isCurrent: IsCurrent
}

export const MemberRow = memo(function MemberRow(props: MemberRowProps) {
  const { member } = props
  const { openView } = useContextPanelDispatch()
  const { anchor } = useContextPanelState().state
  const { removing, error, remove } = useRemoveMember(props)
  const name = memberName(member)
  const header = memberHeader(member)
  // Null unless the member is a known contact. Spreading null adds nothing to the hover props, and
  // `open` stays null too, so such a row can't be activated.
  const person = header && { contactId: header.id, knownHeader: header }
  const email = member.primaryEmail ?? member.memberEmail
  // Members of other types give the hover a null address, even if `email` has a value.
  const hasAddress = member.memberType === 'contact' || member.memberType === 'email'
  // A view that was anchored in some other way than by selection doesn't mark the row.
  const selectedView = anchor?.origin === 'selection' ? anchor.view : null
  const open =
    person && (() => openView({ type: 'profile', ...person, email: member.primaryEmail ?? '', name, source: SOURCE }))
  const removeAction = {
    key: 'remove',
    label: 'Remove from group',
    icon: SEMANTIC_ICONS['action.delete'],
    danger: true,
    disabled: removing,
    onSelect: remove,
  }
  // Falls back until something is there: a member with no address but the domain a.example is
  // seeded by "a.example", and one with neither by the member id.
  const seed = email ?? member.memberDomain ?? member.memberId
  return (
    <HoverContact source={SOURCE} {...person} email={hasAddress ? email : null} name={name}>
      <FeedRow
        activationLabel={`Open ${name}`}
        onActivate={open ?? undefined}
        selected={header !== null && selectedView?.type === 'profile' && selectedView.contactId === header.id}
        disabled={removing}
        leading={<PersonAvatar name={name} seed={seed} src={member.photoUrl} pixels={FEED_ROW.portrait} />}
        name={name}
        line={memberSubtitle(member)}
        trailing={
          <RowActionSlot>
            <RowOverflowMenu actions={[removeAction]} />
          </RowActionSlot>
        }
        secondary={error && <ErrorLine error={error} />}
      />
    </HoverContact>
  )
})

function useRemoveMember({ member, groupId, isCurrent }: MemberRowProps) {
  const addMember = useDispatchAddGroupMember()
  const removeMember = useDispatchRemoveGroupMember()
  const { busy, run } = useBusy()
  const [error, setError] = useState<string | null>(null)

  // Runs from the toast, which can outlast the row, so it works with the `member` and `groupId`
  // captured at removal. After a change of account, Undo does nothing. A failure goes to a toast
  // as well, because the row's own error line may be gone.
  async function restore() {
    if (!isCurrent()) return
    const result = await addMember(restoreInput(member, groupId))
    if (!result.ok && isCurrent()) toast.error(result.message || 'Could not restore this person. Try again.')
  }

  async function remove() {
    setError(null)
    const result = await removeMember(member.memberId)
    // A result that arrives under another account is dropped, so that account sees neither the
    // error nor an Undo for a group that isn't on its screen.
    if (!isCurrent()) return
    // `||` also passes over an empty message, then tries the code and ends with the fixed text.
    if (!result.ok) return setError(result.message || result.code || 'Could not remove from group')
    toast(`${memberName(member)} removed from group`, { action: { label: 'Undo', onClick: () => void restore() } })
  }

  // `removing` disables both the row and its menu entry while the removal runs.
  return { removing: busy, error, remove: () => void run(remove) }
}
