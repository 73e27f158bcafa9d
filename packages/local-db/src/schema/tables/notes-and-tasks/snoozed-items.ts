import { replicate } from '../../replication-policy.ts'
import {
  CLOCK,
  defineTable,
  EMPTY_LIST,
  EMPTY_OBJECT,
  integer,
  jsonb,
  NOW,
  ownerColumns,
  RANDOM_UUID,
  smallint,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** Hides a mail, a feed event, a calendar event, a task or a note until a time. The server's wakes are rows too. */
export const snoozedItems = defineTable(
  'snoozed_items',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    /** email, feed_event, calendar_event, task or contact_note */
    entity_type: varchar(50, { notNull: true }),
    entity_id: uuid({ notNull: true }),
    snooze_until: timestamp({ notNull: true }),
    /** pending while the snooze is in force; wakes also have scheduled and firing. */
    status: varchar(20, { notNull: true, default: 'pending' }),
    context_text: text(),
    /** Shown while the item itself is hidden. */
    source_title: varchar(500),
    source_preview: text(),
    /** As in a note. */
    mentions: jsonb({ notNull: true, default: EMPTY_LIST }),
    /** Goes up by one with every change. */
    sync_version: integer({ notNull: true, default: 1 }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
    /** snooze, or another kind of wake. */
    kind: text({ notNull: true, default: 'snooze' }),
    loop_id: uuid({ references: toTable('ledger_items', 'cascade') }),
    on_signal: text(),
    on_ref: jsonb({ notNull: true, default: EMPTY_OBJECT }),
    unless_conditions: jsonb({ notNull: true, default: EMPTY_OBJECT }),
    then_action: jsonb({ notNull: true, default: { sql: '\'{"mode": "tell", "quiet": "respect"}\'::jsonb' } }),
    rrule: text(),
    tz: text(),
    created_by: text({ notNull: true, default: 'owner' }),
    said: text(),
    /** No two live wakes of a user share one. */
    dedupe_key: text(),
    claim_token: uuid(),
    claimed_until: timestamp(),
    claim_attempts: smallint({ notNull: true, default: 0 }),
    fired_at: timestamp(),
    fire_count: integer({ notNull: true, default: 0 }),
    fired_moment_id: uuid(),
    fired_signal_id: uuid(),
    outcome: text(),
    instruction_id: uuid(),
  },
  {
    indexes: [
      { name: 'snoozed_items_status_snooze_idx', on: ['status', 'snooze_until'] },
      { name: 'snoozed_items_user_status_idx', on: ['user_id', 'status'] },
      { name: 'snoozed_items_entity_idx', on: ['entity_type', 'entity_id'] },
      {
        name: 'snoozed_items_live_dedupe',
        on: ['user_id', 'workspace_id', 'dedupe_key'],
        unique: true,
        where: "status IN ('pending', 'scheduled', 'firing')",
      },
      { name: 'snoozed_items_wake_due', on: ['snooze_until'], where: "status IN ('pending', 'scheduled')" },
      { name: 'snoozed_items_wake_stale', on: ['claimed_until'], where: "status = 'firing'" },
      { name: 'snoozed_items_wake_loop', on: ['loop_id'], where: 'loop_id IS NOT NULL' },
      {
        name: 'snoozed_items_wake_signal',
        on: ['user_id', 'workspace_id', 'on_signal'],
        where: "status IN ('pending', 'scheduled') AND on_signal IS NOT NULL",
      },
    ],
  },
)

/** State of the server's wakes. */
export const WAKE_SERVER_ONLY_COLUMNS = [
  'kind',
  'loop_id',
  'on_signal',
  'on_ref',
  'unless_conditions',
  'then_action',
  'rrule',
  'tz',
  'created_by',
  'said',
  'dedupe_key',
  'claim_token',
  'claimed_until',
  'claim_attempts',
  'fired_at',
  'fire_count',
  'fired_moment_id',
  'fired_signal_id',
  'outcome',
  'instruction_id',
] as const

export const snoozedItemsReplication = replicate(snoozedItems, {
  localExcludedColumns: WAKE_SERVER_ONLY_COLUMNS,
  localIndexes: [{ columns: ['entity_type', 'entity_id', 'status'] }, { columns: ['status', 'snooze_until'] }],
})
