import {
  DismissFeedItemSchema,
  MarkAllFeedReadSchema,
  MarkFeedItemReadSchema,
  PinFeedItemSchema,
  UnpinFeedItemSchema,
} from '@zenqo/contracts/operations/feed.ts'
import type { RowOf } from '../../../schema/table-row.ts'
import { feedEvents } from '../../../schema/tables/home/feed-events.ts'
import { defineOperation, rowsOf } from '../operation.ts'
import { updateRows } from '../write-rows.ts'

const changeItem = (name: string, schema: typeof PinFeedItemSchema, changes: Partial<RowOf<typeof feedEvents>>) =>
  defineOperation({
    name,
    schema,
    targets: ({ id }) => rowsOf('feed_events', [id]),
    async apply(context, payload) {
      await updateRows(context, feedEvents, [payload.id], changes)
      return { outboxPayload: payload, value: { updated: 1 } }
    },
  })

export const feedMarkRead = changeItem('feed.markRead', MarkFeedItemReadSchema, { is_read: true })
export const feedPin = changeItem('feed.pin', PinFeedItemSchema, { is_pinned: true })
export const feedUnpin = changeItem('feed.unpin', UnpinFeedItemSchema, { is_pinned: false })
export const feedDismiss = changeItem('feed.dismiss', DismissFeedItemSchema, { is_dismissed: true })

/** Also of what arrives until the server has received it. */
export const feedMarkAllRead = defineOperation({
  name: 'feed.markAllRead',
  schema: MarkAllFeedReadSchema,
  // Only the rows that it marks, known by its time: each is read again afterwards, while all later changes wait.
  async targets(_, { localDb, userId, workspaceId, intentCreatedAt }) {
    const { rows } = await localDb.query<{ id: string }>(
      'SELECT id FROM feed_events WHERE user_id = $1 AND workspace_id = $2 AND (updated_at = $3 OR NOT is_read)',
      [userId, workspaceId, new Date(intentCreatedAt)],
    )
    return rowsOf(
      'feed_events',
      rows.map(({ id }) => id),
    )
  },
  async apply({ localDb, userId, workspaceId, intentCreatedAt, delivered }, payload) {
    const arrived = delivered?.table === 'feed_events' ? delivered.ids : []
    await localDb.query(
      `UPDATE feed_events SET is_read = true, updated_at = $3
       WHERE user_id = $1 AND workspace_id = $2 AND NOT is_read AND ($4::uuid[] IS NULL OR id = ANY ($4::uuid[]))`,
      [userId, workspaceId, new Date(intentCreatedAt), delivered && arrived],
    )
    return { outboxPayload: payload, value: { marked: 0 } }
  },
})
