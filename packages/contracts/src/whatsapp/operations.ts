import { z } from 'zod'
import { text } from '../storable-text.ts'
import { Int4, IsoTs, Jid, MessageId, Name, NAME_MAX } from './fields.ts'

export const MAX_ROWS_PER_OP = 2000
export const BODY_MAX = 65_536
export const DESCRIPTION_MAX = 8192
export const EMOJI_MAX = 64
export const PARTICIPANT_ACTIONS = ['add', 'remove', 'promote', 'demote'] as const

const rows = <Row extends z.ZodType>(row: Row) => z.array(row).min(1).max(MAX_ROWS_PER_OP)

export const MessageRow = z.object({
  chatJid: Jid,
  messageId: MessageId,
  /** The user's own JID for the user's own messages. */
  fromJid: Jid,
  fromMe: z.boolean(),
  ts: IsoTs,
  body: text(BODY_MAX).nullable(),
  messageType: z.enum([
    'text',
    'image',
    'video',
    'audio',
    'document',
    'sticker',
    'reaction',
    'system',
    'poll',
    'location',
    'contact',
    'unsupported',
  ]),
  pushName: Name,
  quotedMessageId: MessageId.nullable(),
  /** The chat's JID in the other addressing scheme (phone number or LID). */
  remoteJidAlt: Jid.nullable(),
  participantAlt: Jid.nullable(),
})
export type MessageRow = z.infer<typeof MessageRow>

export const ChatRow = z.object({ jid: Jid, name: Name, isGroup: z.boolean(), unreadCount: Int4.nullable() })
export type ChatRow = z.infer<typeof ChatRow>

export const ChatUpdateRow = z.object({ jid: Jid, name: text(NAME_MAX).optional(), unreadCount: Int4.optional() })
export type ChatUpdateRow = z.infer<typeof ChatUpdateRow>

export const ContactRow = z.object({
  lid: Jid.nullish(),
  phoneNumber: Jid.nullish(),
  jid: Jid,
  /** The name that the user saved. */
  name: Name,
  /** The contact's own display name. */
  pushName: Name,
})
export type ContactRow = z.infer<typeof ContactRow>

export const MessageEditRow = z.object({ chatJid: Jid, messageId: MessageId, body: text(BODY_MAX) })
export type MessageEditRow = z.infer<typeof MessageEditRow>

/** An empty `emoji` removes the reaction. */
export const ReactionRow = z.object({ messageId: MessageId, fromJid: Jid, emoji: text(EMOJI_MAX), ts: IsoTs })
export type ReactionRow = z.infer<typeof ReactionRow>

export const GroupRole = z.enum(['member', 'admin', 'superadmin'])
export type GroupRole = z.infer<typeof GroupRole>

/** A roster above the limit travels as several rows of the same group. An unknown roster is empty. */
export const GroupRow = z.object({
  jid: Jid,
  subject: Name,
  description: text(DESCRIPTION_MAX).nullable(),
  ephemeralTtlS: Int4.nullable(),
  participants: z.array(z.object({ jid: Jid, role: GroupRole })).max(MAX_ROWS_PER_OP),
})
export type GroupRow = z.infer<typeof GroupRow>

/** One captured change of a WhatsApp account, as the server ingests it. */
export const Operation = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('messages'), rows: rows(MessageRow) }),
  z.object({ kind: z.literal('chats'), rows: rows(ChatRow) }),
  z.object({ kind: z.literal('chat_updates'), rows: rows(ChatUpdateRow) }),
  z.object({ kind: z.literal('contacts'), rows: rows(ContactRow) }),
  z.object({ kind: z.literal('message_edits'), rows: rows(MessageEditRow) }),
  z.object({ kind: z.literal('message_revokes'), messageIds: rows(MessageId) }),
  z.object({ kind: z.literal('chat_clear'), chatJid: Jid }),
  z.object({ kind: z.literal('reactions'), rows: rows(ReactionRow) }),
  z.object({ kind: z.literal('groups'), rows: rows(GroupRow) }),
  z.object({
    kind: z.literal('group_participants'),
    chatJid: Jid,
    action: z.enum(PARTICIPANT_ACTIONS),
    participantJids: rows(Jid),
    /** The user is among those removed. */
    selfRemoved: z.boolean(),
  }),
])
export type Operation = z.infer<typeof Operation>
