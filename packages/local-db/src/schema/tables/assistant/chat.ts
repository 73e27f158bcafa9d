/*
 * Declares conversations and their messages, and the replication of the conversations. Deleting a
 * conversation deletes its messages through the cascade, and so does deleting the workspace that a
 * message names itself. A message has no user_id, so its user is found through conversation_id.
 */
import { replicate } from '../../replication-policy.ts'
import {
  CLOCK,
  defineTable,
  EMPTY_OBJECT,
  integer,
  jsonb,
  ownerColumns,
  RANDOM_UUID,
  text,
  timestamp,
  toTable,
  uuid,
  varchar,
} from '../../table-declaration.ts'

/** A conversation with the assistant. */
export const chatConversations = defineTable(
  'chat_conversations',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    ...ownerColumns,
    title: varchar(500),
    /** 0 or 1 */
    is_archived: integer({ notNull: true, default: 0 }),
    metadata: jsonb({ default: EMPTY_OBJECT }),
    created_at: timestamp({ notNull: true, default: CLOCK }),
    updated_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { indexes: [['user_id', 'updated_at']] },
)

/**
 * metadata is the one column held back here. It has a default but no notNull, so an insert that
 * omits it stores an empty object while an explicit null stays null, and server code must accept
 * both.
 */
export const chatConversationsReplication = replicate(chatConversations, { undelivered: ['metadata'] })

/** One message of a conversation. */
export const chatMessages = defineTable(
  'chat_messages',
  {
    id: uuid({ primaryKey: true, default: RANDOM_UUID }),
    conversation_id: uuid({ notNull: true, references: toTable('chat_conversations', 'cascade') }),
    workspace_id: uuid({ notNull: true, references: toTable('workspaces', 'cascade') }),
    /** user or assistant */
    role: text({ notNull: true }),
    content: text({ notNull: true }),
    api_content: text(),
    tool_invocations: jsonb(),
    token_count: integer(),
    created_at: timestamp({ notNull: true, default: CLOCK }),
  },
  { indexes: [['conversation_id', 'created_at']] },
)
