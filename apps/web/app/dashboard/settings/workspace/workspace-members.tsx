/*
 * Lists the members of a workspace and shows the details of the one that is clicked below the
 * list. The only state is the id of the selected member; the details are looked up from it on each
 * render.
 */
import type { WorkspaceMember } from '@zenqo/contracts/settings/workspace.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { useState } from 'react'
import { SettingsGroup, SettingsRow } from '../../pieces/settings-rows.tsx'
import { ButtonRow, RowValue } from '../parts/rows.tsx'

const ROLES = { owner: 'Owner', admin: 'Admin', member: 'Member' }
const COPY = {
  label: 'Workspace members',
  title: (count: number) => `Members · ${count}`,
  note: 'Inviting someone to Zenqo gives them their own workspace. It does not share your contacts or add them here.',
  noName: 'Name unavailable',
  you: ' · You',
  currentAccount: ' · Current account',
  joined: 'Joined',
  noJoinDate: 'Join date unavailable',
  close: 'Close details',
}

/** In a small window the details begin below its edge. */
const scrollIntoView = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' })

export function WorkspaceMembers({ members }: { members: readonly WorkspaceMember[] }) {
  // Keeping the id and not the member means that details follow a reloaded list, and vanish if the
  // member is no longer in it.
  const [selectedId, select] = useState<string | null>(null)
  const selected = members.find(member => member.userId === selectedId)
  // The key on the details gives each member a new element, so React calls the ref again and the
  // details scroll into view for every newly selected member. As the ref is one function outside
  // the component, an ordinary render does not scroll. On removal React calls it with null, hence
  // its `?.`.
  return (
    <section aria-label={COPY.label} className="mt-8">
      <SettingsGroup title={COPY.title(members.length)} description={COPY.note}>
        {members.map(({ userId, name, role, isCurrent }) => (
          <ButtonRow
            key={userId}
            label={(name?.trim() || COPY.noName) + (isCurrent ? COPY.you : '')}
            onClick={() => select(userId)}
          >
            <RowValue>{ROLES[role]}</RowValue>
          </ButtonRow>
        ))}
      </SettingsGroup>
      {selected && (
        <div key={selected.userId} ref={scrollIntoView} className="mt-8 scroll-mb-8">
          <MemberDetails member={selected} onClose={() => select(null)} />
        </div>
      )}
    </section>
  )
}

function MemberDetails({ member, onClose }: { member: WorkspaceMember; onClose(): void }) {
  const joined = member.joinedAt ? (
    <>
      {COPY.joined} <Time iso={member.joinedAt} mode="dateLong" />
    </>
  ) : (
    COPY.noJoinDate
  )
  // `||` and not `??`, since a name of blanks is trimmed to an empty string and needs the fallback
  // as well.
  return (
    <SettingsGroup title={member.name?.trim() || ROLES.member}>
      <SettingsRow label={ROLES[member.role] + (member.isCurrent ? COPY.currentAccount : '')} description={joined}>
        <Button variant="tertiary" size="sm" onClick={onClose}>
          {COPY.close}
        </Button>
      </SettingsRow>
    </SettingsGroup>
  )
}
