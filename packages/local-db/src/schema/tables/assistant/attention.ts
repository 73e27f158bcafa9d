/*
 * Declares a table that keeps at most one row for an owner, source and conversation_key, and sets
 * what of it is replicated. A new row starts open and unjudged: revision is 1, judged_revision is
 * null and verdict is unknown. Two of the partial indexes hold open rows alone, so a row drops out
 * of them as soon as its state changes, and a query has to repeat the state condition to use them.
 * Deleting the linked contact, run or ledger item clears the link and keeps the row.
 */
import { desc, replicate } from '../../replication-policy.ts'
import {
  boolean,
  CLOCK,
  defineTable,
  EMPTY_LIST,
  integer,
  jsonb,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
} from '../../table-declaration.ts'
import { ownerMembership } from '../accounts/workspaces.ts'

/** Whether a conversation needs the user, and why. */
export const attention = defineTable(
  'attention',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    source: text({ notNull: true }),
    /** Its name within the source. */
    conversation_key: text({ notNull: true }),
    connection_id: uuid(),
    source_revision: text({ notNull: true }),
    revision: integer({ notNull: true, default: 1 }),
    judged_revision: integer(),
    verdict: text({ notNull: true, default: 'unknown' }),
    owed: text({ notNull: true, default: 'unknown' }),
    urgency: text({ notNull: true, default: 'none' }),
    category: text(),
    why: text(),
    anchor_message_id: text(),
    state: text({ notNull: true, default: 'open' }),
    closed_by: text(),
    contact_id: uuid({ references: toTable('contacts', 'set null') }),
    title: text({ notNull: true, default: '' }),
    preview: text({ notNull: true, default: '' }),
    /** When the preview becomes stale. */
    preview_expires_at: timestamp(),
    last_message_at: timestamp({ notNull: true }),
    /** The assistant's decision: tell, or another. */
    qiro_call: text(),
    qiro_reason: text(),
    qiro_revision: integer(),
    qiro_run_id: uuid({ references: toTable('agent_runs', 'set null') }),
    told_revision: integer(),
    feedback: jsonb({ notNull: true, default: EMPTY_LIST }),
    ledger_id: uuid({ references: toTable('ledger_items', 'set null') }),
    last_told_at: timestamp(),
    last_told_text: text(),
    next_wake_at: timestamp(),
    lapsed: boolean({ notNull: true, default: false }),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [{ name: 'attention_owned', on: ['user_id', 'workspace_id', 'source', 'conversation_key'] }],
    foreignKeys: [ownerMembership('attention_owner_membership_fk')],
    indexes: [
      {
        name: 'attention_open',
        on: ['user_id', 'workspace_id', 'verdict', { column: 'last_message_at', order: 'desc' }],
        where: "state='open'",
      },
      { name: 'attention_due', on: ['next_wake_at'], where: "state='open' AND next_wake_at IS NOT NULL" },
      { name: 'attention_telling', on: ['qiro_run_id'], where: "qiro_call='tell'" },
    ],
  },
)

/** How the conversation is judged, and when the user is told. */
export const ATTENTION_SERVER_ONLY_COLUMNS = [
  'source_revision',
  'urgency',
  'why',
  'qiro_call',
  'qiro_reason',
  'qiro_revision',
  'qiro_run_id',
  'told_revision',
  'feedback',
  'last_told_at',
  'last_told_text',
  'next_wake_at',
  'lapsed',
] as const

/**
 * The thirteen columns of the list above stay out of the local table, so neither local index may
 * name one of them. In the first index id settles the order of rows that share a last_message_at,
 * which keeps a paged list stable. The second has the same four columns as attention_owned but
 * starts with conversation_key, so a lookup that knows just the key can use it too.
 */
export const attentionReplication = replicate(attention, {
  visibleToOwner: 'user_id',
  localExcludedColumns: ATTENTION_SERVER_ONLY_COLUMNS,
  localIndexes: [
    { columns: [desc('last_message_at'), 'id'] },
    { columns: ['conversation_key', 'user_id', 'workspace_id', 'source'] },
  ],
})
