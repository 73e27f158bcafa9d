/*
 * Declares the table of a mail's attachments, whose rows go when their message is deleted, and
 * passes that declaration on for replication. It holds name, type, size and an optional storage
 * path, but no column for the content itself.
 */
import { replicate } from '../../replication-policy.ts'
import {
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

/** An attachment of a mail. Rows never change. */
export const emailAttachments = defineTable(
  'email_attachments',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    message_id: uuid({ notNull: true, references: toTable('mailbox_messages', 'cascade') }),
    filename: varchar(255, { notNull: true }),
    mime_type: varchar(100, { notNull: true }),
    size_bytes: integer({ notNull: true }),
    storage_path: text(),
    /** Content-ID, by which an inline image is referenced. */
    content_id: varchar(255),
    created_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { indexes: [['user_id'], ['message_id'], { name: 'email_attachments_workspace_idx', on: ['workspace_id'] }] },
)

/**
 * Passed without options, so this call names no column, storage_path included, as undelivered or
 * locally excluded.
 */
export const emailAttachmentsReplication = replicate(emailAttachments)
