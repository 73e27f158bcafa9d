import { desc, replicate } from '../../replication-policy.ts'
import {
  CLOCK,
  defineTable,
  jsonb,
  ownerColumns,
  RANDOM_UUID,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** One interaction between the user and a person: a mail, a meeting, a message. */
export const contactTouches = defineTable(
  'contact_touches',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    contact_id: uuid({ notNull: true, references: toTable('contacts', 'cascade') }),
    ...ownerColumns,
    /** email, calendar, linkedin, whatsapp or manual */
    channel: varchar(20, { notNull: true }),
    /** outbound for what the user sent. */
    direction: varchar(16, { notNull: true }),
    occurred_at: timestamp({ notNull: true }),
    /** The kind of record behind it: mailbox_messages, calendar_events or irl_capture. */
    source_type: varchar(50),
    source_id: varchar(100),
    /** title of a meeting; snippet, href and messageUrn of a message; eventName of a meeting in person. */
    metadata: jsonb(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    uniques: [
      { name: 'contact_touches_idempotency_key', on: ['user_id', 'contact_id', 'channel', 'source_type', 'source_id'] },
    ],
    indexes: [{ name: 'idx_contact_touches_contact_occurred', on: ['contact_id', 'occurred_at'] }],
  },
)

export const contactTouchesReplication = replicate(contactTouches, {
  localIndexes: [{ columns: ['contact_id', desc('occurred_at'), desc('id')] }],
})
