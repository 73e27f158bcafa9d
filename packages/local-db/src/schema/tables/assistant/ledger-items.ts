import { desc, replicate } from '../../replication-policy.ts'
import {
  CLOCK,
  defineTable,
  EMPTY_OBJECT,
  integer,
  jsonb,
  NOW,
  ownerColumns,
  text,
  timestamp,
  toTable,
  uuid,
} from '../../table-declaration.ts'

/** A commitment or request found in a conversation: something the user owes, or is owed. */
export const ledgerItems = defineTable(
  'ledger_items',
  {
    id: uuid({ primaryKey: true }),
    ...ownerColumns,
    contact_id: uuid(),
    company_id: uuid(),
    counterparty_label: text(),
    /** you_owe when the user owes. */
    direction: text({ notNull: true }),
    kind: text({ notNull: true }),
    title: text({ notNull: true }),
    /** The words that it rests on. */
    quote: text(),
    basis: text({ notNull: true }),
    said_by: text({ notNull: true, default: 'counterparty' }),
    act: text(),
    category: text(),
    due_at: timestamp(),
    due_quote: text(),
    status: text({ notNull: true, default: 'open' }),
    source_kind: text({ notNull: true }),
    source_ref: jsonb({ notNull: true, default: EMPTY_OBJECT }),
    thread_id: uuid({ references: toTable('mail_threads', 'cascade') }),
    event_id: uuid(),
    task_id: uuid(),
    need_id: uuid(),
    workstream_id: uuid(),
    opened_at: timestamp({ notNull: true, default: NOW }),
    closed_at: timestamp(),
    close_reason: text(),
    last_activity_at: timestamp({ notNull: true, default: NOW }),
    last_told_at: timestamp(),
    last_told_surface: text(),
    told_count: integer({ notNull: true, default: 0 }),
    told_revision: text(),
    response: text(),
    quiet_until: timestamp(),
    next_wake_at: timestamp(),
    /** The writer's; one item for each. */
    dedupe_key: text({ notNull: true }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    indexes: [
      { name: 'ledger_items_dedupe', on: ['user_id', 'workspace_id', 'dedupe_key'], unique: true },
      {
        name: 'ledger_items_status',
        on: ['user_id', 'workspace_id', 'status', { column: 'last_activity_at', order: 'desc' }],
      },
      { name: 'ledger_items_contact', on: ['user_id', 'workspace_id', 'contact_id', 'status'] },
      { name: 'ledger_items_thread', on: ['user_id', 'workspace_id', 'thread_id'] },
      { name: 'ledger_items_thread_reference', on: ['thread_id'], where: 'thread_id IS NOT NULL' },
    ],
  },
)

/** How and when the user is told. */
export const LEDGER_SERVER_ONLY_COLUMNS = [
  'quote',
  'due_quote',
  'source_ref',
  'source_kind',
  'dedupe_key',
  'told_revision',
  'next_wake_at',
  'last_told_surface',
  'told_count',
  'response',
  'said_by',
] as const

export const ledgerItemsReplication = replicate(ledgerItems, {
  visibleToOwner: 'user_id',
  localExcludedColumns: LEDGER_SERVER_ONLY_COLUMNS,
  payloadMoves: [['basis', 'category']],
  localIndexes: [
    {
      columns: ['user_id', 'workspace_id', 'status', 'direction', desc('last_activity_at'), 'id'],
      where: "status = 'open'",
    },
  ],
})
