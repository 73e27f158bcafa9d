import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { holdLock } from '@zenqo/local-db/engine/worker/hold-lock.ts'
import { useEffect, useRef } from 'react'
import { hasMembers } from '../../groups/has-members.ts'
import { usePathname } from '../../navigation/router.ts'
import { useAgentChatSelector } from '../../chat-session/use-agent-chat.ts'

const GROUP_PAGE = /^\/dashboard\/groups\/([^/]+)$/
/** With a group's id, the lock of the windows that show its page. */
const VIEWED_LOCK = 'zenqo:viewed-group:'

/** Removes the groups that the assistant began and left empty, once no window shows them any more. */
export function DraftGroupCleanup() {
  const { db } = useLocalDb()
  const groupFillTurns = useAgentChatSelector(state => state.groupFillTurns)
  const viewed = GROUP_PAGE.exec(usePathname())?.[1]
  const hasStarted = useRef(false)
  const examined = useRef(new Set<string>())

  useEffect(() => {
    if (!viewed) return
    const holding = holdLock(VIEWED_LOCK + viewed)
    return () => void holding.then(release => release())
  }, [viewed])

  useEffect(() => {
    if (!db || hasStarted.current) return
    hasStarted.current = true
    void hasUnsentGroupChanges(db).then(async hasUnsent => {
      if (!hasUnsent && !(await isViewed())) discardDraftGroups()
    })
  }, [db])

  useEffect(() => {
    if (!db) return
    for (const { groupId, turnId, status } of Object.values(groupFillTurns)) {
      const turn = `${groupId}:${turnId}:${status}`
      if (status === 'pending' || groupId === viewed || examined.current.has(turn)) continue
      examined.current.add(turn)
      void hasMembers(db, groupId).then(async isFilled => {
        if (!isFilled && !(await isViewed(groupId))) discardDraftGroups(groupId)
      })
    }
  }, [db, groupFillTurns, viewed])
  return null
}

/** Whether some window shows the group, or without an id, any group: the user may be adding people there. */
async function isViewed(groupId = ''): Promise<boolean> {
  const { held = [] } = await navigator.locks.query()
  return held.some(({ name }) => name?.startsWith(VIEWED_LOCK + groupId))
}

/** The people of a group may still wait in the outbox, while the server takes it for empty. */
async function hasUnsentGroupChanges(db: LocalDb): Promise<boolean> {
  try {
    const { rows } = await db.query("SELECT FROM _outbox WHERE op LIKE 'group.%' LIMIT 1")
    return rows.length > 0
  } catch {
    // There may be some.
    return true
  }
}

/** Has the server discard the group if it's an empty draft, or without an id, all that are. */
function discardDraftGroups(groupId?: string): void {
  const query = groupId ? `?${new URLSearchParams({ groupId })}` : ''
  fetch(`/api/groups/drafts${query}`, { method: 'POST', keepalive: true }).catch(() => {})
}
