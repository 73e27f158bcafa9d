import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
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
  const hasStarted = useRef(false)
  const examined = useRef(new Set<string>())

  useEffect(() => {
    if (!db || hasStarted.current) return
    hasStarted.current = true
    void hasUnsentGroupChanges(db).then(unsent => unsent || discardDraftGroups())
  }, [db])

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

/** The people of a group may still wait in the outbox, while the server takes it for empty. */
async function hasUnsentGroupChanges(db: LocalDb): Promise<boolean> {
  const { rows } = await db.query("SELECT FROM _outbox WHERE op LIKE 'group.%' LIMIT 1").catch(() => ({ rows: [null] }))
  return rows.length > 0
}

/** One, or all that there are. */
function discardDraftGroups(groupId?: string): void {
  const query = groupId ? `?${new URLSearchParams({ groupId })}` : ''
  fetch(`/api/groups/drafts${query}`, { method: 'POST', keepalive: true }).catch(() => {})
}
