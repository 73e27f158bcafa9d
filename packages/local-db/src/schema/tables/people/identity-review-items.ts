import { desc, replicate } from '../../replication-policy.ts'
import { CLOCK, defineTable, EMPTY_LIST, jsonb, text, timestamp, uuid } from '../../table-declaration.ts'

/** A handle and the contacts that it may belong to, for the user to decide. */
export const identityReviewItems = defineTable(
  'identity_review_items',
  {
    id: uuid({ primaryKey: true }),
    user_id: uuid({ notNull: true }),
    workspace_id: uuid({ notNull: true }),
    /** email, whatsapp, phone or linkedin */
    channel: text({ notNull: true }),
    identifier: text({ notNull: true }),
    display: text({ notNull: true }),
    /** A list of texts. */
    presented_names: jsonb({ notNull: true, default: EMPTY_LIST }),
    /** Contacts, in the order in which they are offered. */
    candidate_ids: jsonb({ notNull: true, default: EMPTY_LIST }),
    /** match, conflict or self */
    kind: text({ notNull: true }),
    /** A decision quotes it. */
    revision: text({ notNull: true }),
    /** open while it waits. */
    status: text({ notNull: true }),
    last_seen_at: timestamp(),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { indexes: [{ name: 'identity_review_items_owner_status_idx', on: ['user_id', 'workspace_id', 'status'] }] },
)

export const identityReviewItemsReplication = replicate(identityReviewItems, {
  visibleToOwner: 'user_id',
  localIndexes: [{ columns: ['user_id', 'workspace_id', desc('last_seen_at'), 'id'], where: "status = 'open'" }],
})
