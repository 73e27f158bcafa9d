/*
 * Lists the members of a group and animates those who join while it is open. The outer component
 * takes the account scope and keys the inner one by scope and group, so a change of either
 * discards the offset, the memory of seen members and the state of the rows. The inner one reads
 * members for the visible offset and gives them to the shared window.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useCallback, useState } from 'react'
import type { GroupMember } from '../data/member-queries.ts'
import { useGroupMembers } from '../data/use-group-members.ts'
import { type IsCurrent, useScopeGuard } from '../data/use-scope-guard.ts'
import { GROUP_WINDOW_SIZE, GroupWindow } from '../list/group-window.tsx'
import { GroupsLoadingRows, RetryState } from '../list/list-states.tsx'
import { MemberRow } from './member-row.tsx'
import { useMemberEntrance } from './use-member-entrance.ts'

export interface GroupMembersListProps {
  groupId: string
  emptyText: string
  scrollParent: HTMLElement | null
}

export function GroupMembersList(props: GroupMembersListProps) {
  const { scopeKey, isCurrent } = useScopeGuard()
  // Going from workspace w1 to w2 turns "u1 w1 g7" into "u1 w2 g7", which mounts new rows even
  // though the group id is the same.
  return <MemberRows key={`${scopeKey} ${props.groupId}`} {...props} isCurrent={isCurrent} />
}

const memberKey = (member: GroupMember) => member.memberId

function MemberRows({ groupId, emptyText, scrollParent, isCurrent }: GroupMembersListProps & { isCurrent: IsCurrent }) {
  const [visibleOffset, setVisibleOffset] = useState(0)
  const { members, total, isLoading, error, retry } = useGroupMembers(groupId, GROUP_WINDOW_SIZE, visibleOffset)
  // React attaches refs before it runs the hook's effect, so a newcomer is still unseen when the
  // row mounts and is noted right after.
  const enter = useMemberEntrance(members, isLoading)
  const renderMember = useCallback(
    (member: GroupMember) => (
      <div ref={enter} data-member-id={member.memberId}>
        <MemberRow member={member} groupId={groupId} isCurrent={isCurrent} />
      </div>
    ),
    [enter, groupId, isCurrent],
  )

  // A failure fills the space only when there is nobody to list. Otherwise the members stay, with
  // a small retry button below them.
  if (total === 0 && error) {
    return (
      <div className="h-80">
        <RetryState
          title="Members could not refresh."
          body="Your group is still saved. Try loading its members again."
          onRetry={retry}
        />
      </div>
    )
  }
  if (total === 0 && isLoading) return <GroupsLoadingRows label="Loading members" leading="portrait" />
  if (total === 0) {
    return (
      <EmptyState variant="message" icon={SEMANTIC_ICONS['status.people']} message={emptyText} className="px-6 pt-10" />
    )
  }
  // The window gets offset 0, so `members` must begin at the start of the list, while
  // `visibleOffset` goes to the read alone. `allSettled` keeps a rejected retry from becoming an
  // unhandled rejection.
  return (
    <>
      <GroupWindow
        ariaLabel="Members"
        name={`groups.members.${groupId}`}
        rows={members}
        offset={0}
        total={total}
        onOffset={setVisibleOffset}
        rowKey={memberKey}
        renderRow={renderMember}
        scrollParent={scrollParent}
      />
      {error && (
        <Button variant="tertiary" size="sm" className="mx-3.5 mt-2" onClick={() => void Promise.allSettled([retry()])}>
          Retry
        </Button>
      )}
    </>
  )
}
