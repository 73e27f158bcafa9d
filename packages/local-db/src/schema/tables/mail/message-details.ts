import {
  bigserial,
  CLOCK,
  defineTable,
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
import { ownerMembership } from '../accounts/workspaces.ts'

/** Headers that identify mailing lists, automatic replies and bounces. */
export const mailboxMessageHeaders = defineTable(
  'mailbox_message_headers',
  {
    id: bigserial({ primaryKey: true }),
    public_id: uuid({ notNull: true, unique: true, default: RANDOM_UUID }),
    message_id: uuid({ notNull: true, references: toTable('mailbox_messages', 'cascade') }),
    ...ownerColumns,
    auto_submitted: text(),
    precedence: text(),
    list_id: text(),
    list_unsubscribe: text(),
    list_unsubscribe_post: text(),
    unsubscribed_at: timestamp(),
    return_path: text(),
    x_autoreply: text(),
    x_failed_recipients: text(),
    delivery_notice: jsonb(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    foreignKeys: [ownerMembership('mailbox_message_headers_owner_membership_fk')],
    indexes: [{ name: 'mailbox_message_headers_message_uq', on: ['message_id'], unique: true }],
  },
)

/** An address that bounced. */
export const mailAddressBounces = defineTable(
  'mail_address_bounces',
  {
    ...ownerColumns,
    email: text({ notNull: true }),
    status_code: text({ notNull: true }),
    diagnostic: text(),
    source_message_id: uuid({ references: toTable('mailbox_messages', 'set null') }),
    bounced_at: timestamp({ notNull: true, default: CLOCK }),
    cleared_at: timestamp(),
  },
  { primaryKey: ['user_id', 'workspace_id', 'email'] },
)

/** A mail's body and raw source. */
export const mailBodies = defineTable(
  'mail_bodies',
  {
    message_id: uuid({ primaryKey: true, references: toTable('mailbox_messages', 'cascade') }),
    body_text: text(),
    body_html: text(),
    raw_mime: text(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: NOW }),
  },
  { indexes: [['message_id']] },
)

/** One address in a mail's headers. */
export const messageRecipients = defineTable(
  'message_recipients',
  {
    id: bigserial({ primaryKey: true }),
    message_id: uuid({ notNull: true, references: toTable('mailbox_messages', 'cascade') }),
    contact_id: uuid({ references: toTable('contacts', 'set null') }),
    /** from, to, cc, bcc or reply_to */
    role: varchar(8, { notNull: true }),
    email: varchar(255, { notNull: true }),
    name: varchar(255),
    /** The order within the role. */
    position: smallint({ notNull: true, default: 0 }),
    created_at: timestamp({ notNull: true, default: NOW }),
  },
  { indexes: [['message_id'], ['contact_id', 'role'], ['email']] },
)
