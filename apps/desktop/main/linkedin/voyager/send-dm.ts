import { parseJson } from '@zenqo/contracts/json.ts'
import { randomBytes, randomUUID } from 'node:crypto'
import type { LinkedInHttpResponse } from '../http-port.ts'
import { asNumber, asRecord, member } from '../parsing/json-values.ts'
import { findUrnByPrefix } from '../parsing/urn-map.ts'
import { wireTimestampIso } from '../parsing/wire-timestamp.ts'
import { readError, VoyagerError } from '../voyager-error.ts'

export interface SendDmInput {
  recipientFsdUrn: string
  /** The signed-in member, whose mailbox sends. */
  senderFsdProfileUrn: string
  body: string
}
export interface SendDmResult {
  messageUrn: string
  conversationUrn: string | null
  occurredAt: string
}

const MESSAGE_URN_PREFIX = 'urn:li:msg_message:'
const MAX_EXCERPT_LENGTH = 240

/** LinkedIn wants sixteen random bytes, one character each. */
export const trackingIdRawBytes = () => randomBytes(16).toString('latin1')

/** The same text to the same recipient always gets the same token, so LinkedIn accepts a repeated send only once. */
export function dmDedupeToken(recipientUrn: string, text: string): string {
  const seed = `${recipientUrn}\0${text}`
  // FNV-1a, whose hash then seeds a small generator.
  let state = 2166136261 ^ seed.length
  for (let index = 0; index < seed.length; index++) state = Math.imul(state ^ seed.charCodeAt(index), 16777619)
  const bytes = Buffer.alloc(16).map(() => (state = (Math.imul(state ^ (state >>> 15), 739982445) + 2654435769) >>> 0))
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  return Buffer.from(bytes)
    .toString('hex')
    .replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

export const buildSendDmBody = (input: SendDmInput & { trackingId: string }) => ({
  message: {
    body: { attributes: [], text: input.body },
    originToken: dmDedupeToken(input.recipientFsdUrn, input.body),
    renderContentUnions: [],
  },
  mailboxUrn: input.senderFsdProfileUrn,
  trackingId: input.trackingId,
  dedupeByClientGeneratedToken: true,
  hostRecipientUrns: [input.recipientFsdUrn],
})

/** Throws a `VoyagerError` when LinkedIn did not take the message. */
export async function readSendDmResponse(response: LinkedInHttpResponse, now: number): Promise<SendDmResult> {
  const text = await response.text()
  if (!response.ok) throw sendError(response.status, text)

  const answer = parseJson(text)
  const messageUrn = findUrnByPrefix(answer, MESSAGE_URN_PREFIX)
  // Only the keys: the answer holds the message itself.
  if (!messageUrn)
    console.warn('[voyager.sendDm] no canonical msg_message URN in response', Object.keys(asRecord(answer)))
  const message = member(answer, 'value') ?? member(answer, 'data') ?? answer
  const sentAt = asNumber(member(message, 'deliveredAt')) ?? asNumber(member(message, 'createdAt'))
  return {
    messageUrn: messageUrn ?? `${MESSAGE_URN_PREFIX}fallback-${randomUUID().replaceAll('-', '')}`,
    conversationUrn:
      findUrnByPrefix(answer, 'urn:li:msg_conversation:') ?? findUrnByPrefix(answer, 'urn:li:messagingConversation:'),
    occurredAt: wireTimestampIso(sentAt, now),
  }
}

function sendError(status: number, body: string): VoyagerError {
  if (status === 401 || status === 429) return readError(status)
  if (status === 403) return new VoyagerError('LinkedIn declined the send', status)
  const excerpt = body && ` — ${body.slice(0, MAX_EXCERPT_LENGTH)}`
  return new VoyagerError(`Voyager send failed: ${status}${excerpt}`, status)
}
