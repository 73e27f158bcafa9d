/*
 * Declares the queue of mails to send later and what replication leaves out of it. A row starts as
 * queued with no attempts, and its status decides which partial indexes hold it: a queued row is
 * found by scheduled_for, and drops out of that index once its status changes. ApprovedList rows
 * have two more indexes per connection, the queued by created_at and the sent by sent_at. An ask
 * item can have one row at most, and that row needs drafted_at. Deleting the ask item clears
 * ask_item_id, which satisfies the check and takes the row out of the unique index.
 */
import { replicate } from '../../replication-policy.ts'
import {
  boolean,
  CLOCK,
  defineTable,
  EMPTY_LIST,
  integer,
  jsonb,
  NOW,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A mail scheduled for later. */
export const scheduledEmails = defineTable(
  'scheduled_emails',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    contact_id: uuid(),
    connection_id: uuid({ references: toTable('provider_connections', 'set null') }),
    /** The mail that it answers. */
    parent_email_id: uuid(),
    ask_item_id: uuid({ references: toTable('ask_items', 'set null') }),
    /** The row of the provider's draft. */
    draft_message_id: uuid({ references: toTable('mailbox_messages', 'set null') }),
    drafted_at: timestamp(),
    draft_revision: integer(),
    provider_draft_id: text(),
    draft_provider_message_id: text(),
    thread_id: varchar(255),
    in_reply_to: varchar(998),
    /** As in a mail; cc and bcc too. */
    to_emails: jsonb({ notNull: true, default: EMPTY_LIST }),
    cc_emails: jsonb({ default: EMPTY_LIST }),
    bcc_emails: jsonb({ default: EMPTY_LIST }),
    from_email: varchar(255, { notNull: true }),
    subject: text({ notNull: true }),
    body_html: text({ notNull: true }),
    body_text: text(),
    /** ApprovedList is sent at a slow pace. */
    email_type: varchar(50, { notNull: true }),
    scheduled_for: timestamp({ notNull: true }),
    /** queued, sending, and then sent, failed or cancelled. */
    status: varchar(30, { notNull: true, default: 'queued' }),
    send_attempts: integer({ notNull: true, default: 0 }),
    max_send_attempts: integer({ notNull: true, default: 3 }),
    /** Left the queue for good. */
    is_dead_letter: boolean({ notNull: true, default: false }),
    dead_lettered_at: timestamp(),
    failure_reason: text(),
    approved_at: timestamp(),
    sent_at: timestamp(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    checks: [
      { name: 'scheduled_emails_ask_item_drafted', condition: 'ask_item_id IS NULL OR drafted_at IS NOT NULL' },
      { condition: "status IN ('queued', 'sending', 'sent', 'failed', 'cancelled')" },
    ],
    indexes: [
      ['contact_id'],
      ['user_id'],
      { name: 'scheduled_emails_queued_due_idx', on: ['scheduled_for'], where: "status = 'queued'" },
      { name: 'scheduled_emails_workspace_idx', on: ['workspace_id'] },
      { name: 'scheduled_emails_one_ask_item', on: ['ask_item_id'], unique: true, where: 'ask_item_id IS NOT NULL' },
      {
        name: 'scheduled_emails_paced_queue',
        on: ['connection_id', 'created_at'],
        where: "email_type='ApprovedList' AND status='queued'",
      },
      {
        name: 'scheduled_emails_paced_sent',
        on: ['connection_id', 'sent_at'],
        where: "email_type='ApprovedList' AND status='sent'",
      },
    ],
  },
)

/**
 * A delivered row comes without these columns, although body_html is NOT NULL in the table, so a
 * missing body here does not mean an empty mail. Neither ask_item_id nor drafted_at is delivered,
 * so the check that ties them cannot be judged from such a row. Subject, recipients, status and
 * scheduled_for are not held back.
 */
export const scheduledEmailsReplication = replicate(scheduledEmails, {
  undelivered: [
    'ask_item_id',
    'draft_message_id',
    'drafted_at',
    'draft_revision',
    'provider_draft_id',
    'draft_provider_message_id',
    'body_html',
    'body_text',
  ],
})
