import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { useEffect, useRef } from 'react'
import { hasMembers } from '../../groups/has-members.ts'
import { usePathname } from '../../navigation/router.ts'
import { useAgentChatSelector } from '../../chat-session/use-agent-chat.ts'

const GROUP_PAGE = /^\/dashboard\/groups\/([^/]+)$/

/** Removes the groups that the assistant began and left empty, once the user doesn't look at them any more. */
export function DraftGroupKeeper() {
  const { db } = useLocalDb()
  const groupFillTurns = useAgentChatSelector(state => state.groupFillTurns)
  const viewed = GROUP_PAGE.exec(usePathname())?.[1]
  const hasOpened = db !== null
  const examined = useRef(new Set<string>())

  useEffect(() => {
    if (hasOpened) discardDraftGroups()
  }, [hasOpened])

  useEffect(() => {
    if (!db) return
    for (const { groupId, turnId, status } of Object.values(groupFillTurns)) {
      const turn = `${groupId}:${turnId}:${status}`
      if (status === 'pending' || groupId === viewed || examined.current.has(turn)) continue
      examined.current.add(turn)
      void hasMembers(db, groupId).then(present => present || discardDraftGroups(groupId))
    }
  }, [db, groupFillTurns, viewed])
  return null
}

/** One, or all that there are. */
function discardDraftGroups(groupId?: string): void {
  const query = groupId ? `?${new URLSearchParams({ groupId })}` : ''
  fetch(`/api/groups/drafts${query}`, { method: 'POST', keepalive: true }).catch(() => {})
}
