import { NAME_MAX } from '@zenqo/contracts/whatsapp/fields.ts'
import {
  BODY_MAX,
  EMOJI_MAX,
  type MessageRow,
  type Operation,
  type ReactionRow,
} from '@zenqo/contracts/whatsapp/operations.ts'
import { extractQuotedMessageId, normalizeMessageType } from './message-content.ts'
import type { MessageRecord, OwnIdentity, ReactionEntry } from './payloads.ts'
import { chunk, isoFromMs, numeric, optionalJid, toIso, truncate, validJid, validMessageId } from './values.ts'

/** WhatsApp's stub type of a message that could not be decrypted. */
const UNDECRYPTED_STUB_TYPE = 2

// Senders fall through with `||`: a live direct message has the empty string as its participant.

export function messageRows(messages: readonly MessageRecord[], own: OwnIdentity, nowMs: number): MessageRow[] {
  return messages.flatMap(record => {
    const { key } = record
    if (!key || !validJid(key.remoteJid) || !validMessageId(key.id)) return []
    // The client has asked for it again, and reports it under the same id once it can read it.
    if (record.messageStubType === UNDECRYPTED_STUB_TYPE) return []
    const fromMe = key.fromMe ?? false
    // Group history names the sender on the record only.
    const fromJid = (fromMe ? own.jid : key.participant) || record.participant || key.remoteJid
    if (!validJid(fromJid)) return []
    const { messageType, body } = normalizeMessageType(record)
    return {
      chatJid: key.remoteJid,
      messageId: key.id,
      fromJid,
      fromMe,
      ts: toIso(numeric(record.messageTimestamp), nowMs),
      body: truncate(body, BODY_MAX),
      messageType,
      pushName: truncate(record.pushName, NAME_MAX),
      quotedMessageId: extractQuotedMessageId(record),
      remoteJidAlt: optionalJid(key.remoteJidAlt),
      participantAlt: optionalJid(key.participantAlt),
    }
  })
}

export function messagesOps(messages: readonly MessageRecord[], own: OwnIdentity, nowMs: number): Operation[] {
  const rows = new Map(messageRows(messages, own, nowMs).map(row => [`${row.chatJid} ${row.messageId}`, row]))
  const reactions = messages.flatMap(({ key, reactions }) => (reactions ?? []).map(reaction => ({ key, reaction })))
  return [
    ...chunk([...rows.values()]).map(rows => ({ kind: 'messages' as const, rows })),
    ...reactionOps(reactions, own, nowMs),
  ]
}

export function reactionOps(reactions: readonly ReactionEntry[], own: OwnIdentity, nowMs: number): Operation[] {
  const all = reactions.flatMap(({ key, reaction }): ReactionRow | [] => {
    const author = reaction?.key
    const fromJid = (author?.fromMe ? own.jid : author?.participant) || author?.remoteJid
    if (!reaction || !validMessageId(key?.id) || !validJid(fromJid)) return []
    return {
      messageId: key.id,
      fromJid,
      emoji: truncate(reaction.text, EMOJI_MAX) ?? '',
      ts: isoFromMs(numeric(reaction.senderTimestampMs), nowMs),
    }
  })
  return chunk(all).map(rows => ({ kind: 'reactions', rows }))
}
