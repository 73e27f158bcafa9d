import type { Stop } from '@zenqo/contracts/time.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import {
  GROUP_FILL_TURNS_SQL,
  saveGroupFillTurn,
  updateGroupFillTurn,
  type GroupFillTurn,
} from '@zenqo/local-db/outbox/groups/fill-turns.ts'
import { FILL_NOT_SAVED_COPY } from './settle-group-fill.ts'

/** By group id. */
export type GroupFillTurns = Readonly<Record<string, GroupFillTurn>>
export type GroupFillPatch = Partial<Pick<GroupFillTurn, 'status' | 'error' | 'conversationId'>>
export type GroupFillStorage = ReturnType<typeof createGroupFillStorage>

/** Each group's latest fill turn. A change shows at once, and reaches the other windows through the local database. */
export function createGroupFillStorage(
  db: LocalDb | null,
  scope: AccountScope,
  onChange: (turns: GroupFillTurns) => void,
) {
  let turns: GroupFillTurns = {}
  const publish = (next: GroupFillTurns) => onChange((turns = next))

  function patch(groupId: string, turnId: string, change: GroupFillPatch, expected?: GroupFillTurn['status']) {
    if (!db) return
    const turn = turns[groupId]
    if (turn?.turnId === turnId && (!expected || turn.status === expected)) {
      publish({ ...turns, [groupId]: { ...turn, ...change } })
    }
    // After a failed write, the next live result puts the stored state back.
    updateGroupFillTurn(db, scope, groupId, turnId, change, expected).catch(() => {})
  }

  return {
    patch,

    /** Returns whether the turn was saved. */
    async start(turn: GroupFillTurn): Promise<boolean> {
      if (!db) return false
      publish({ ...turns, [turn.groupId]: turn })
      const isSaved = await saveGroupFillTurn(db, scope, turn).catch(() => false)
      if (!isSaved) patch(turn.groupId, turn.turnId, { status: 'failed', error: FILL_NOT_SAVED_COPY })
      return isSaved
    },

    follow(): Stop {
      let isFollowing = true
      const onRows = (rows: GroupFillTurn[]) => {
        if (isFollowing) publish(Object.fromEntries(rows.map(row => [row.groupId, row])))
      }
      // The query fails when the lease lapses, and the next lease has it opened again.
      const opening = db?.live.query(GROUP_FILL_TURNS_SQL, [scope.userId, scope.workspaceId], onRows).catch(() => null)
      return () => {
        isFollowing = false
        opening?.then(query => query?.unsubscribe()).catch(() => {})
      }
    },
  }
}
