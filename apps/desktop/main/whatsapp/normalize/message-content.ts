/*
 * Reduces a message to the type and text that are stored, and finds the id of the message it
 * quotes. Both exported functions first strip the envelopes, so that a disappearing or view-once
 * message is read like a plain one.
 */
import type { MessageRow } from '@zenqo/contracts/whatsapp/operations.ts'
import type { MessageContent, MessageRecord } from './payloads.ts'
import { validMessageId } from './values.ts'

const ENVELOPES = [
  'ephemeralMessage',
  'viewOnceMessage',
  'viewOnceMessageV2',
  'viewOnceMessageV2Extension',
  'documentWithCaptionMessage',
  'editedMessage',
] as const

/** Loops instead of recursing: the sender decides how deep the envelopes go. */
function unwrapEnvelope(content: MessageContent | null | undefined): MessageContent | null {
  let current = content ?? null
  for (let inner = innerContent(current); inner; inner = innerContent(current)) current = inner
  return current
}

/**
 * An envelope without a message counts as absent, which ends the loop in `unwrapEnvelope` at the
 * last content found.
 */
const innerContent = (content: MessageContent | null) => ENVELOPES.map(name => content?.[name]?.message).find(Boolean)

type TypedBody = Pick<MessageRow, 'messageType' | 'body'>

const typed = (messageType: MessageRow['messageType'], body?: string | null): TypedBody => ({
  messageType,
  body: body ?? null,
})

/**
 * The first match wins. Text is tested for being non-empty, so an empty `conversation` falls
 * through to `extendedTextMessage`, and a message with nothing else ends as 'unsupported'. Media
 * is tested for its object, so an image without a caption remains an image, with a null body.
 */
export function normalizeMessageType({ message }: MessageRecord): TypedBody {
  const content = unwrapEnvelope(message) ?? {}
  const { documentMessage } = content
  if (content.conversation) return typed('text', content.conversation)
  if (content.extendedTextMessage?.text) return typed('text', content.extendedTextMessage.text)
  if (content.imageMessage) return typed('image', content.imageMessage.caption)
  if (content.videoMessage) return typed('video', content.videoMessage.caption)
  if (content.audioMessage) return typed('audio')
  // With `??`, an empty caption stays the body; the file name steps in only for a null or missing
  // one.
  if (documentMessage) return typed('document', documentMessage.caption ?? documentMessage.fileName)
  if (content.stickerMessage) return typed('sticker')
  if (content.reactionMessage) return typed('reaction', content.reactionMessage.text)
  if (content.protocolMessage) return typed('system')
  if (content.pollCreationMessage || content.pollCreationMessageV2 || content.pollCreationMessageV3)
    return typed('poll')
  if (content.locationMessage || content.liveLocationMessage) return typed('location')
  if (content.contactMessage || content.contactsArrayMessage) return typed('contact')
  return typed('unsupported')
}

/**
 * Reads the reference from extended text alone, so other types give null, as does an id that fails
 * validation.
 */
export function extractQuotedMessageId({ message }: MessageRecord): string | null {
  const id = unwrapEnvelope(message)?.extendedTextMessage?.contextInfo?.stanzaId
  return validMessageId(id) ? id : null
}
