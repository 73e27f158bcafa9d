import type { ApiStreamEvent } from '@zenqo/contracts/desktop/api-proxy.ts'
import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import { beforeAll, expect, test } from 'vitest'

const listeners = new Map<string, Set<(value: unknown) => void>>()
const sent: unknown[][] = []
/** What the host answers next. */
let answer: () => unknown = () => null
let bridge: ZenqoDesktop

const push = (channel: string, value?: unknown) =>
  [...(listeners.get(channel) ?? [])].forEach(listener => listener(value))
const listening = (channel: string) => listeners.get(channel)?.size ?? 0

beforeAll(async () => {
  globalThis.shellMessages = {
    async invoke(...message) {
      sent.push(message)
      return answer()
    },
    send: (...message) => void sent.push(message),
    on(channel, listener) {
      const known = listeners.get(channel) ?? new Set()
      listeners.set(channel, known.add(listener))
      return () => known.delete(listener)
    },
    expose: (_, methods) => void (bridge = methods as unknown as ZenqoDesktop),
  }
  await import('./app-page.ts')
})

test('a listener gets what was pushed, until it stops listening', () => {
  const heard: unknown[] = []
  const stop = bridge.onAuthRejected((...values) => heard.push(['first', ...values]))
  bridge.onAuthRejected((...values) => heard.push(['second', ...values]))
  push('auth:rejected', { reason: 'error', deliveryId: 'd1', attemptId: 'a1' })
  expect(heard.splice(0)).toEqual([
    ['first', 'error', 'd1', 'a1'],
    ['second', 'error', 'd1', 'a1'],
  ])
  stop()
  stop()
  push('auth:rejected', { reason: 'error', deliveryId: 'd2', attemptId: 'a1' })
  expect(heard).toEqual([['second', 'error', 'd2', 'a1']])
})

test('a stream gets its own pieces, and nothing after its end', async () => {
  const events: ApiStreamEvent[] = []
  answer = () => {
    push('app:api-stream-event', { id: 's1', type: 'chunk', chunk: new Uint8Array([1]) })
    return { kind: 'stream' }
  }
  await bridge.apiStreamStart('s1', { path: '/api/chat' }, event => events.push(event))
  push('app:api-stream-event', { id: 'other', type: 'end' })
  push('app:api-stream-event', { id: 's1', type: 'end' })
  push('app:api-stream-event', { id: 's1', type: 'chunk', chunk: new Uint8Array([2]) })
  expect(events.map(event => event.type)).toEqual(['chunk', 'end'])
})

test.each([
  ['the answer came whole', () => ({ kind: 'buffered' })],
  [
    'the start failed',
    () => {
      throw new Error('The host is not there yet')
    },
  ],
])('no stream stays open when %s', async (_, hostAnswer) => {
  answer = hostAnswer
  await bridge.apiStreamStart('s2', { path: '/api/chat' }, () => {}).catch(() => {})
  expect(listening('app:api-stream-event')).toBe(0)
})

test('an abort stops listening, and reaches the host for unknown streams too', async () => {
  answer = () => ({ kind: 'stream' })
  await bridge.apiStreamStart('s3', { path: '/api/chat' }, () => {})
  sent.length = 0
  bridge.apiStreamAbort('s3')
  bridge.apiStreamAbort('unknown')
  expect(listening('app:api-stream-event')).toBe(0)
  expect(sent).toEqual([
    ['app:api-stream-abort', 's3'],
    ['app:api-stream-abort', 'unknown'],
  ])
})

test('the page knows whether its window is in full screen', () => {
  push('desktop:window-full-screen', true)
  expect(document.documentElement.className).toBe('zenqo-desktop-fullscreen')
  push('desktop:window-full-screen', false)
  expect(document.documentElement.className).toBe('')
})
