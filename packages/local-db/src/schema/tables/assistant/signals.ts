import { defineTable, EMPTY_OBJECT, jsonb, NOW, ownerColumns, text, timestamp, uuid } from '../../table-declaration.ts'

/** A queued event for the assistant to handle. */
export const signals = defineTable(
  'signals',
  {
    id: uuid({ primaryKey: true }),
    ...ownerColumns,
    kind: text({ notNull: true }),
    source_ref: jsonb({ notNull: true, default: EMPTY_OBJECT }),
    occurred_at: timestamp({ notNull: true }),
    received_at: timestamp({ notNull: true, default: NOW }),
    dedupe_key: text({ notNull: true }),
    /** pending until handled. */
    state: text({ notNull: true, default: 'pending' }),
    handled_at: timestamp(),
    outcome: jsonb(),
  },
  {
    indexes: [
      { name: 'signals_dedupe', on: ['user_id', 'workspace_id', 'dedupe_key'], unique: true },
      { name: 'signals_pending', on: ['user_id', 'workspace_id', 'received_at'], where: "state = 'pending'" },
    ],
  },
)
