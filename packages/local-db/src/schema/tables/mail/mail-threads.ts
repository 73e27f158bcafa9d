import { desc, replicate } from '../../replication-policy.ts'
import {
  boolean,
  CLOCK,
  defineTable,
  EMPTY_LIST,
  enumOf,
  integer,
  jsonb,
  NOW,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  uuid,
  varchar,
} from '../../table-declaration.ts'
import { folderKind } from './mailbox-messages.ts'

/** A conversation of one account, as the server sums it up and sorts it into the inbox's tabs. */
export const mailThreads = defineTable(
  'mail_threads',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    thread_id: varchar(500, { notNull: true }),
    connection_id: uuid(),
    /** The mail that stands for it in lists. */
    representative_message_id: uuid(),
    /** The conversation that replaced this one, which is then shown nowhere. */
    superseded_by: uuid(),
    from_email: varchar(255),
    from_name: varchar(255),
    from_contact_id: uuid(),
    /** As in a mail. */
    to_recipients: jsonb({ notNull: true, default: EMPTY_LIST }),
    has_inbox: boolean({ notNull: true, default: false }),
    has_sent: boolean({ notNull: true, default: false }),
    has_archive: boolean({ notNull: true, default: false }),
    /** Shown in lists at all. */
    eligible: boolean({ notNull: true, default: false }),
    has_calendar: boolean({ notNull: true, default: false }),
    /** The classifier's: calendar, security, conversation, newsletter or another. */
    category: varchar(30),
    /** Null until judged; so are needs_you and waiting. */
    important: boolean(),
    /** important or keep_out */
    rule_effect: text(),
    rule_matches: jsonb({ notNull: true, default: EMPTY_LIST }),
    /** main, rest or unknown */
    provider_pile: text({ notNull: true, default: 'unknown' }),
    /** The user's rule for the sender: important or keep_out. */
    member_rule: text(),
    needs_you: boolean(),
    /** The user waits for somebody. */
    waiting: boolean(),
    needs_you_hidden_until: timestamp(),
    needs_you_expires_at: timestamp(),
    waiting_expires_at: timestamp(),
    /** What is asked of the user: reply, send, send_file, review, decide, sign, pay, schedule, rsvp, prepare, introduce or follow_up. */
    act_type: varchar(30),
    act_source_message_id: uuid(),
    act_expires_at: timestamp(),
    source_revision: integer({ notNull: true, default: 1 }),
    /** The classification is fresh when this equals source_revision. */
    classified_revision: integer(),
    classifier_version: text(),
    source_hash: text(),
    /** Orders every list. */
    last_message_at: timestamp({ notNull: true }),
    first_message_at: timestamp({ notNull: true }),
    message_count: integer({ notNull: true, default: 0 }),
    unread_count: integer({ notNull: true, default: 0 }),
    has_attachments: boolean({ notNull: true, default: false }),
    is_starred: boolean({ notNull: true, default: false }),
    primary_folder: enumOf(folderKind, { notNull: true, default: 'inbox' }),
    /** A list of texts. */
    label_set: jsonb({ notNull: true, default: EMPTY_LIST }),
    /** Texts, the main one first. */
    participants: jsonb({ notNull: true, default: EMPTY_LIST }),
    subject_normalized: varchar(500),
    snippet: text(),
    archived: boolean({ notNull: true, default: false }),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  {
    indexes: [
      { name: 'mail_threads_connection_thread_idx', on: ['user_id', 'workspace_id', 'thread_id', 'connection_id'] },
      {
        name: 'mail_threads_user_order_idx',
        on: ['user_id', 'workspace_id', { column: 'last_message_at', order: 'desc' }, { column: 'id', order: 'desc' }],
      },
      ['user_id', 'primary_folder', 'last_message_at'],
      ['workspace_id'],
    ],
  },
)

export const mailThreadsReplication = replicate(mailThreads, {
  visibleToOwner: 'user_id',
  undelivered: ['source_hash'],
  localIndexes: [
    { columns: [desc('last_message_at'), desc('id')], where: 'eligible = true AND superseded_by IS NULL' },
    { columns: ['has_inbox', desc('last_message_at'), desc('id')] },
    { columns: ['needs_you', desc('last_message_at'), desc('id')] },
    { columns: ['waiting', desc('last_message_at'), desc('id')] },
    { columns: ['connection_id', 'thread_id'] },
  ],
})
