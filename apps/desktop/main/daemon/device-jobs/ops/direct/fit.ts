import { utf8ByteLength } from '@zenqo/contracts/utf8-length.ts'
import type { DeviceJobConversation, DeviceJobMessage } from './message-records.ts'

// The server refuses a result above its size, so message bodies are cut until a list fits.

const RESULT_MAX_BYTES = 48_000
const MESSAGE_BODY_MAX_CHARS = 4000
const LISTED_MESSAGE_BODY_MAX_CHARS = 2000
const MAX_HALVINGS = 200

const fits = (list: readonly unknown[]) => utf8ByteLength(JSON.stringify(list)) <= RESULT_MAX_BYTES

/** Halves the longest body first, so that short messages stay whole. */
export function fitMessages(messages: readonly DeviceJobMessage[]): DeviceJobMessage[] {
  const fitted = messages.map(message => cutBody(message, MESSAGE_BODY_MAX_CHARS))
  for (let halving = 0; halving < MAX_HALVINGS && !fits(fitted); halving++) {
    const lengths = fitted.map(({ body }) => body?.length ?? 0)
    const maxLength = Math.max(...lengths)
    if (maxLength === 0) break
    const longest = lengths.indexOf(maxLength)
    fitted[longest] = cutBody(fitted[longest]!, Math.floor(maxLength / 2))
  }
  return fitted
}

/** Cuts all bodies to the greatest length at which the list fits, or leaves the messages out. */
export function fitConversations(conversations: readonly DeviceJobConversation[]): DeviceJobConversation[] {
  const cutTo = (length: number) =>
    conversations.map(({ messages, ...conversation }) => ({
      ...conversation,
      ...(messages && { messages: messages.map(message => cutBody(message, length)) }),
    }))
  if (fits(cutTo(LISTED_MESSAGE_BODY_MAX_CHARS))) return cutTo(LISTED_MESSAGE_BODY_MAX_CHARS)
  if (!fits(cutTo(0))) return conversations.map(({ messages: _messages, ...conversation }) => conversation)

  let [fitting, tooLong] = [0, LISTED_MESSAGE_BODY_MAX_CHARS]
  while (tooLong - fitting > 1) {
    const middle = Math.floor((fitting + tooLong) / 2)
    if (fits(cutTo(middle))) fitting = middle
    else tooLong = middle
  }
  return cutTo(fitting)
}

/** Never ends on the first half of a surrogate pair. */
function cutBody(message: DeviceJobMessage, maxLength: number): DeviceJobMessage {
  if (message.body === null || message.body.length <= maxLength) return message
  return { ...message, body: message.body.slice(0, maxLength).replace(/[\uD800-\uDBFF]$/, ''), bodyTruncated: true }
}
