import {
  bigint,
  bigserial,
  CLOCK,
  defineTable,
  EMPTY_LIST,
  jsonb,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** What the assistant changed with one call, and until when it can be undone. */
export const agentActionReceipts = defineTable(
  'agent_action_receipts',
  {
    id: bigserial({ primaryKey: true }),
    /** The receipt's name outside the server. */
    public_id: uuid({ notNull: true, unique: true, default: RANDOM_UUID }),
    ...ownerColumns,
    agent_tool_call_id: uuid({ notNull: true, unique: true, references: toTable('agent_tool_calls', 'cascade') }),
    /** task.complete, contact.create and the like */
    action_key: varchar(100, { notNull: true }),
    /** applied, partially_applied, undone or failed */
    status: varchar(30, { notNull: true, default: 'applied' }),
    /** What it was about: type, id and label. */
    subject: jsonb({ notNull: true }),
    /** open and undo_all */
    capabilities: jsonb({ notNull: true, default: EMPTY_LIST }),
    expires_at: timestamp(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { indexes: [{ name: 'agent_action_receipts_workspace_created_idx', on: ['workspace_id', 'created_at'] }] },
)

/** One thing that was changed, and how to undo it. */
export const agentActionReceiptItems = defineTable(
  'agent_action_receipt_items',
  {
    id: bigserial({ primaryKey: true }),
    public_id: uuid({ notNull: true, unique: true, default: RANDOM_UUID }),
    receipt_id: bigint({ notNull: true, references: toTable('agent_action_receipts', 'cascade') }),
    entity: jsonb({ notNull: true }),
    /** applied, already_present, undone, failed or expired */
    status: varchar(30, { notNull: true }),
    inverse_action: varchar(100),
    inverse_params: jsonb(),
    error_code: varchar(100),
    error_message: text(),
    claimed_at: timestamp(),
    undone_at: timestamp(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { indexes: [{ name: 'agent_action_receipt_items_receipt_idx', on: ['receipt_id', 'id'] }] },
)
