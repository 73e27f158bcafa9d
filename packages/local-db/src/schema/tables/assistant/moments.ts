import {
  boolean,
  defineTable,
  integer,
  NOW,
  ownerColumns,
  smallint,
  text,
  timestamp,
  toTable,
  uuid,
} from '../../table-declaration.ts'

/** Something that the assistant may tell the user. */
export const moments = defineTable(
  'moments',
  {
    id: uuid({ primaryKey: true }),
    ...ownerColumns,
    origin: text({ notNull: true }),
    kind: text({ notNull: true }),
    source_kind: text({ notNull: true }),
    source_id: uuid({ notNull: true }),
    /** Which of the source's occurrences it stands for. */
    occurrence_key: text({ notNull: true }),
    source_message_id: uuid(),
    source_message_revision: integer(),
    source_message_sender_name: text(),
    person_contact_id: uuid(),
    person_label: text(),
    quote: text(),
    placement: text(),
    hold_until: timestamp(),
    /** next, digest or another */
    ladder: text(),
    /** open, or another */
    state: text({ notNull: true }),
    surface: text(),
    surfaced_at: timestamp(),
    anchor_message_id: uuid(),
    awaiting_reply: boolean({ notNull: true, default: false }),
    floor_until: timestamp(),
    conversation_id: uuid(),
    outcome: text(),
    feedback: text(),
    snoozed_until: timestamp(),
    attempts: smallint({ notNull: true, default: 0 }),
    error_code: text(),
    loop_id: uuid({ references: toTable('ledger_items', 'set null') }),
    loop_revision: text(),
    expires_at: timestamp(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: NOW }),
  },
  {
    indexes: [
      {
        name: 'moments_occurrence',
        on: ['user_id', 'workspace_id', 'kind', 'source_kind', 'source_id', 'occurrence_key'],
        unique: true,
      },
      { name: 'moments_open', on: ['user_id', 'workspace_id', 'state', 'placement', 'hold_until'] },
      { name: 'moments_loop', on: ['loop_id'], where: 'loop_id IS NOT NULL' },
      { name: 'moments_expiring', on: ['expires_at'], where: "state = 'open' AND expires_at IS NOT NULL" },
      {
        name: 'moments_ladder',
        on: ['user_id', 'workspace_id', 'ladder', 'created_at'],
        where: "ladder IN ('next', 'digest')",
      },
    ],
  },
)
