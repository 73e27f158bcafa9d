import { HomeBoardSaveSchema } from '@zenqo/contracts/operations/home-board.ts'
import { v5 as nameBasedId } from 'uuid'
import type { AccountScope } from '../../../engine/admission/account-scope.ts'
import { LocalActionError } from '../local-action-error.ts'
import { defineOperation, rowsOf } from '../operation.ts'
import { type BoardHost, validateLayout } from './board-layout.ts'

/** The server and every client derive the ids of boards with it. */
const HOME_BOARD_NAMESPACE = 'b1d0a5e4-6c1f-4b0e-9d3a-2f7c85e1a964'

/** Each owner has one board for each kind of client. */
export const homeBoardId = ({ userId, workspaceId }: AccountScope, host: BoardHost = 'web') =>
  nameBasedId(`${userId}:${workspaceId}${host === 'ios' ? ':ios' : ''}`, HOME_BOARD_NAMESPACE)

export const homeBoardSave = defineOperation({
  name: 'home.board.save',
  schema: HomeBoardSaveSchema,
  targets: ({ id }) => rowsOf('home_boards', [id]),
  async apply(context, payload) {
    const { id, host = 'web', opId } = payload
    const { localDb, userId, workspaceId, intentCreatedAt } = context
    if (id !== homeBoardId(context, host)) {
      throw new LocalActionError('VALIDATION', 'Board id does not belong to this owner')
    }
    const layout = validateLayout(payload.layout, host)
    if (!layout.ok) throw new LocalActionError('VALIDATION', layout.error.code)
    const { rows } = await localDb.query(
      `INSERT INTO home_boards AS known (id, user_id, workspace_id, host, layout, layout_version, last_op_id,
         created_at, updated_at)
       VALUES ($1, $2, $3, $4, $5, $6, $7, $8, $8)
       ON CONFLICT (id) DO UPDATE SET
         layout = excluded.layout, layout_version = excluded.layout_version, last_op_id = excluded.last_op_id,
         updated_at = excluded.updated_at, revision = known.revision + 1
       WHERE (known.user_id, known.workspace_id, known.host)
         = (excluded.user_id, excluded.workspace_id, excluded.host)
       RETURNING id`,
      [id, userId, workspaceId, host, JSON.stringify(layout.data), layout.data.v, opId, new Date(intentCreatedAt)],
    )
    if (rows.length === 0) throw new LocalActionError('CONFLICT', 'This board belongs to another scope.')
    return { outboxPayload: { ...payload, layout: { ...layout.data } }, value: { id } }
  },
})
