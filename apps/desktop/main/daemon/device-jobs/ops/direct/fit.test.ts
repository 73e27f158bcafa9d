import { expect, test } from 'vitest'
import { fitConversations, fitMessages } from './fit.ts'
import type { DeviceJobConversation, DeviceJobMessage } from './message-records.ts'

const bytesOf = (list: unknown[]) => Buffer.byteLength(JSON.stringify(list))
const message = (body: string): DeviceJobMessage => ({
  messageUrn: 'm',
  senderUrn: null,
  direction: 'inbound',
  deliveredAt: null,
  body,
})
const conversations = (body: string, conversationUrn = 'c'): DeviceJobConversation[] =>
  Array.from({ length: 20 }, () => ({
    conversationUrn,
    lastActivityAt: null,
    groupChat: false,
    participants: [],
    participantsComplete: true,
    messages: [message(body)],
  }))

test('a page is cut to the size of a result, the longest bodies first, and no cut splits a surrogate pair', () => {
  const fitted = fitMessages([message('short'), ...Array.from({ length: 9 }, () => message(`x${'🙂'.repeat(3000)}`))])
  expect(bytesOf(fitted)).toBeLessThanOrEqual(48_000)
  expect(fitted[0]).toEqual(message('short'))
  expect([fitted[9]?.body?.length, fitted[9]?.bodyTruncated]).toEqual([3999, true])
  expect(fitted.filter(({ body }) => /\p{Surrogate}/u.test(body ?? ''))).toEqual([])
})

test('a conversation list keeps as much of each body as fits, and loses its messages when nothing does', () => {
  const size = bytesOf(fitConversations(conversations('€'.repeat(2000))))
  expect(size).toBeLessThanOrEqual(48_000)
  expect(size).toBeGreaterThan(48_000 - 20 * 3)
  expect(fitConversations(conversations('hi', 'c'.repeat(2300)))[0]).not.toHaveProperty('messages')
})
