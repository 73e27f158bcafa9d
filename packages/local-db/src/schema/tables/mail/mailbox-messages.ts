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
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'
import { MAILBOX_HEADER_FUNCTION_STATEMENTS, referenceKeysFunction } from './mailbox-headers.ts'

export const folderKind = {
  name: 'folder_kind',
  values: ['inbox', 'sent', 'drafts', 'archive', 'trash', 'spam', 'snoozed', 'scheduled', 'other'],
} as const

const messageStatus = {
  name: 'message_status',
  values: ['received', 'draft', 'sent', 'archived', 'deleted'],
} as const

/** Orders the folders of sent mails and of drafts. */
export const DELIVERY_SORT_SQL = `CASE folder WHEN 'sent' THEN COALESCE(sent_at, received_at)
  WHEN 'drafts' THEN COALESCE(received_at, updated_at) ELSE received_at END`

/** The recipients in To and Cc as one lower-cased JSON list. An index serves `@>` on exactly this expression. */
export const VISIBLE_RECIPIENTS_SQL = `lower((COALESCE(to_recipients, '[]') || COALESCE(cc_recipients, '[]'))::text)::jsonb`

/** A mail in one of the user's accounts. */
export const mailboxMessages = defineTable(
  'mailbox_messages',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    connection_id: uuid({ references: toTable('provider_connections', 'cascade') }),
    /** The provider's id, or a placeholder until there is one: scheduled-<uuid> or draft-<row id>. */
    message_id: varchar(500, { notNull: true }),
    /** The provider's id alone, once it is known. */
    provider_message_id: varchar(500),
    provider_draft_id: varchar(500),
    /** qiro when the assistant started the draft. */
    draft_origin: text(),
    provider_draft_version: text(),
    provider_draft_revision: integer(),
    draft_retired_reason: text(),
    /** The provider's thread. */
    thread_id: varchar(255),
    /** The row in `mail_threads`. */
    conversation_id: uuid(),
    intelligence_revision: integer({ notNull: true, default: 1 }),
    /** The header as received; so are the two below. */
    rfc_message_id: varchar(998),
    in_reply_to: varchar(998),
    /** A reserved word: SQL has to quote it. */
    references: text(),
    reply_to: varchar(255),
    from_email: varchar(255),
    from_name: varchar(255),
    from_contact_id: uuid(),
    /** A list of { email, name }; cc and bcc too. */
    to_recipients: jsonb({ default: EMPTY_LIST }),
    cc_recipients: jsonb({ default: EMPTY_LIST }),
    bcc_recipients: jsonb({ default: EMPTY_LIST }),
    subject: text(),
    /** The start of the text, for lists. */
    snippet: text(),
    /** The bodies are fetched when a mail is opened. */
    body_text: text(),
    body_html: text(),
    /** Where the mail ends and the quoted history begins. */
    content_split: jsonb(),
    body_fetched_at: timestamp(),
    folder: enumOf(folderKind, { notNull: true, default: 'inbox' }),
    /** The provider's category: focused, primary or other. */
    classification: varchar(30),
    /** focused or other; null counts as focused. */
    split_category: varchar(20),
    status: enumOf(messageStatus, { notNull: true, default: 'received' }),
    is_read: boolean({ notNull: true, default: false }),
    is_starred: boolean({ notNull: true, default: false }),
    is_archived: boolean({ notNull: true, default: false }),
    /** In the trash. */
    is_deleted: boolean({ notNull: true, default: false }),
    is_draft: boolean({ notNull: true, default: false }),
    draft_revision: integer({ notNull: true, default: 1 }),
    is_outbound: boolean({ notNull: true, default: false }),
    has_attachments: boolean({ notNull: true, default: false }),
    /** A list of { id, filename, mimeType, size, contentId }. */
    attachments: jsonb({ default: EMPTY_LIST }),
    /** A list of texts. */
    provider_labels: jsonb({ default: EMPTY_LIST }),
    scheduled_at: timestamp(),
    /** The company of the sender's contact, or the one that a sent mail is about. */
    company_id: uuid(),
    sequence_id: uuid(),
    sent_at: timestamp(),
    /** Orders the inbox. */
    received_at: timestamp(),
    retention_expires_at: timestamp(),
    snoozed_until: timestamp(),
    created_at: timestamp({ notNull: true, default: NOW }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
    delivery_sort_at: timestamp({ generatedAs: DELIVERY_SORT_SQL }),
  },
  {
    uniques: [['user_id', 'connection_id', 'message_id']],
    indexes: [
      {
        name: 'mailbox_messages_provider_draft_uniq',
        on: ['user_id', 'workspace_id', 'connection_id', 'provider_draft_id'],
        unique: true,
        where: 'provider_draft_id IS NOT NULL',
      },
      { name: 'mailbox_messages_workspace_idx', on: ['workspace_id'] },
      ['user_id'],
      ['user_id', 'thread_id'],
      ['user_id', 'folder'],
      ['user_id', 'sent_at'],
      ['user_id', 'from_contact_id'],
      ['user_id', 'company_id'],
      ['sequence_id'],
      ['user_id', 'classification'],
      ['user_id', 'scheduled_at'],
      ['connection_id', 'provider_message_id'],
    ],
  },
)

const inboxInOrder = (category: string) =>
  ({
    columns: [
      {
        expression: 'COALESCE(received_at, sent_at)',
        sourceColumns: ['received_at', 'sent_at'],
        order: 'desc',
        nulls: 'last',
      },
    ],
    where: `is_deleted = false AND folder = 'inbox' AND ${category}`,
  }) as const

/** They find the mails that a header points to, however long the header is. */
const MAILBOX_HEADER_INDEXES = [
  {
    columns: [{ expression: 'pg_catalog.md5("rfc_message_id")', sourceColumns: ['rfc_message_id'] }, 'connection_id'],
    where: 'is_deleted = false',
  },
  {
    columns: [{ expression: 'pg_catalog.md5("in_reply_to")', sourceColumns: ['in_reply_to'] }, 'connection_id'],
    where: 'is_deleted = false',
  },
  {
    columns: [{ expression: `${referenceKeysFunction}("references")`, sourceColumns: ['references'] }],
    where: 'is_deleted = false',
    using: 'gin',
  },
] as const

export const mailboxMessagesReplication = replicate(mailboxMessages, {
  conflict: { kind: 'commutative', perField: { has_attachments: 'set' } },
  undelivered: ['intelligence_revision', 'body_text', 'body_html', 'content_split'],
  localExcludedColumns: [
    'body_fetched_at',
    'provider_draft_id',
    'provider_draft_version',
    'provider_draft_revision',
    'draft_retired_reason',
  ],
  payloadMoves: [['draft_origin', 'draft_revision']],
  localIndexes: [
    { columns: ['conversation_id', desc('received_at'), desc('id')] },
    { columns: ['folder', 'is_deleted', desc('received_at')] },
    { columns: ['split_category', 'folder', desc('received_at')] },
    { columns: ['is_starred', 'is_deleted'], where: 'is_starred = true' },
    { columns: ['thread_id', desc('received_at')] },
    { columns: ['from_contact_id'] },
    // The mails that an address took part in.
    { columns: [{ expression: 'lower(from_email)', sourceColumns: ['from_email'] }] },
    {
      columns: [{ expression: VISIBLE_RECIPIENTS_SQL, sourceColumns: ['to_recipients', 'cc_recipients'] }],
      using: 'gin',
    },
    inboxInOrder("(split_category = 'focused' OR split_category IS NULL)"),
    inboxInOrder("split_category = 'other'"),
    // Mails whose body is still to be fetched.
    {
      columns: [desc('received_at')],
      where: 'body_html IS NULL AND body_text IS NULL AND is_deleted = false',
    },
    ...MAILBOX_HEADER_INDEXES,
    // A folder, in its order.
    {
      columns: [
        'user_id',
        'workspace_id',
        'folder',
        { expression: 'delivery_sort_at', sourceColumns: ['delivery_sort_at'], order: 'desc', nulls: 'last' },
        desc('id'),
      ],
      where: 'is_deleted = false',
    },
    // A thread, oldest first.
    {
      columns: [
        'user_id',
        'workspace_id',
        'connection_id',
        'thread_id',
        {
          expression: 'COALESCE(received_at, sent_at, created_at)',
          sourceColumns: ['received_at', 'sent_at', 'created_at'],
          nulls: 'last',
        },
        'id',
      ],
      where: 'is_deleted = false',
    },
  ],
  localFunctions: MAILBOX_HEADER_FUNCTION_STATEMENTS,
})
