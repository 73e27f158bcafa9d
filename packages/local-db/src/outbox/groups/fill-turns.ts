import type { AccountScope } from '../../engine/admission/account-scope.ts'
import type { LocalDb } from '../../engine/local-db.ts'

/** The assistant's latest attempt to fill a group, as the user asked for it. It stays on this device. */
export interface GroupFillTurn {
  groupId: string
  turnId: string
  instruction: string
  /** Milliseconds since 1970. */
  startedAt: number
  /** Once the server has one. */
  conversationId: string | null
  /** "held" waits for the user in the chat. */
  status: 'pending' | 'completed' | 'held' | 'failed'
  error: string | null
}

const IS_OWNER = 'EXISTS (SELECT FROM _schema_version WHERE id = 1 AND owner_user_id = $1)'

/** Keeps the turn, unless the group has a newer one. Returns whether it did. */
export async function saveGroupFillTurn(
  db: Pick<LocalDb, 'transaction'>,
  { userId, workspaceId }: AccountScope,
  turn: GroupFillTurn,
): Promise<boolean> {
  const { rows } = await db.transaction(transaction =>
    transaction.query(
      `INSERT INTO _group_fill_turns AS known
         (user_id, workspace_id, group_id, turn_id, instruction, started_at, conversation_id, status, error)
       SELECT $1, $2, $3, $4, $5, $6, $7, $8, $9 WHERE ${IS_OWNER}
       ON CONFLICT (user_id, workspace_id, group_id) DO UPDATE SET
         turn_id = excluded.turn_id, instruction = excluded.instruction, started_at = excluded.started_at,
         conversation_id = excluded.conversation_id, status = excluded.status, error = excluded.error,
         observation = CASE WHEN known.turn_id = excluded.turn_id THEN known.observation END,
         verification_error = NULL
       WHERE known.started_at < excluded.started_at
         OR (known.turn_id, known.instruction) = (excluded.turn_id, excluded.instruction)
       RETURNING group_id`,
      [
        userId,
        workspaceId,
        turn.groupId,
        turn.turnId,
        turn.instruction,
        turn.startedAt,
        turn.conversationId,
        turn.status,
        turn.error,
      ],
    ),
  )
  return rows.length > 0
}

/** What isn't given stays. */
export interface GroupFillTurnPatch extends Partial<Pick<GroupFillTurn, 'status' | 'error' | 'conversationId'>> {
  verificationError?: string | null
}

/** Changes a turn, if it's still the group's latest and in the expected state. */
export async function updateGroupFillTurn(
  db: Pick<LocalDb, 'query'>,
  { userId, workspaceId }: AccountScope,
  groupId: string,
  turnId: string,
  patch: GroupFillTurnPatch,
  expectedStatus?: GroupFillTurn['status'],
) {
  const { status = null, error = null, conversationId = null, verificationError = null } = patch
  await db.query(
    `UPDATE _group_fill_turns SET
       status = coalesce($5, status),
       error = CASE WHEN $9 ? 'error' THEN $6 ELSE error END,
       conversation_id = CASE WHEN $9 ? 'conversationId' THEN $7 ELSE conversation_id END,
       verification_error = CASE WHEN $9 ? 'verificationError' THEN $8 ELSE verification_error END
     WHERE user_id = $1 AND workspace_id = $2 AND group_id = $3 AND turn_id = $4
       AND ($10::text IS NULL OR status = $10) AND ${IS_OWNER}`,
    [
      userId,
      workspaceId,
      groupId,
      turnId,
      status,
      error,
      conversationId,
      verificationError,
      JSON.stringify(patch),
      expectedStatus ?? null,
    ],
  )
}

/** For a live query, with the user and the workspace. */
export const GROUP_FILL_TURNS_SQL = `
  SELECT group_id AS "groupId", turn_id AS "turnId", instruction, started_at::float8 AS "startedAt",
    conversation_id AS "conversationId", status, error, observation, verification_error AS "verificationError"
  FROM _group_fill_turns WHERE user_id = $1 AND workspace_id = $2 AND ${IS_OWNER}`
