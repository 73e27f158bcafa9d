import {
  bigserial,
  CLOCK,
  defineTable,
  integer,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A message that the assistant wrote for the user to send. */
export const outboundDrafts = defineTable(
  'outbound_drafts',
  {
    id: bigserial({ primaryKey: true }),
    public_id: uuid({ notNull: true, unique: true, default: RANDOM_UUID }),
    ...ownerColumns,
    agent_tool_call_id: uuid({ references: toTable('agent_tool_calls', 'set null') }),
    /** email or linkedin_dm */
    channel: varchar(30, { notNull: true, default: 'linkedin_dm' }),
    contact_id: uuid({ notNull: true, references: toTable('contacts', 'cascade') }),
    recipient_label: varchar(320, { notNull: true }),
    body: text({ notNull: true }),
    /** An edit names the one that it was made on. */
    revision: integer({ notNull: true, default: 1 }),
    /** draft, approval_pending, queued, sending, sent, failed, needs_device or indeterminate */
    status: varchar(30, { notNull: true, default: 'draft' }),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { indexes: [{ name: 'outbound_drafts_user_status_idx', on: ['user_id', 'status', 'updated_at'] }] },
)
