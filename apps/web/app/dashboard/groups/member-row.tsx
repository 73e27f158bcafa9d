/*
 * Shows a group member as a row that has a hover card and opens the profile in the context panel.
 */
import type { ListedContact } from '@zenqo/local-db/display/contact.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { positionOf } from '../pieces/person-rows.tsx'
import { RecordRow } from '../pieces/record-row.tsx'
import { useContextPanelDispatch } from '../rail/context-panel.tsx'
import { HoverContact } from '../rail/hover.tsx'

export function MemberRow({ member }: { member: ListedContact }) {
  const { select } = useContextPanelDispatch()
  // One object feeds both the hover card and the selection, so they describe the same person. The
  // listed contact travels along as knownHeader, which gives both the data this row already has.
  const person = { source: 'group-row', email: '', contactId: member.id, name: member.fullName, knownHeader: member }
  return (
    <HoverContact {...person}>
      <RecordRow
        leading={<PersonAvatar name={member.fullName} seed={member.id} src={member.photoUrl} />}
        name={member.fullName}
        line={positionOf(member)}
        trailing={<Time iso={member.lastTouchAt} mode="relative" />}
        onActivate={() => select({ type: 'profile', ...person })}
      />
    </HoverContact>
  )
}
