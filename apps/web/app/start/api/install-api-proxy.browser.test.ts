import type { ApiProxyRequest, ApiProxyResponse, ApiStreamEvent } from '@zenqo/contracts/desktop/api-proxy.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { createProxiedFetch } from './install-api-proxy.ts'

const text = (value: string) => new TextEncoder().encode(value)
const answer = (changes: Partial<ApiProxyResponse> = {}): ApiProxyResponse => ({
  url: 'https://www.zenqo.example/api/x',
  redirected: true,
  status: 200,
  ok: true,
  contentType: 'application/json',
  headers: { 'x-conversation-id': 'c1' },
  body: text('{"a":1}'),
  ...changes,
})

const asked: ApiProxyRequest[] = []
const aborted: string[] = []
let respond: () => Promise<ApiProxyResponse>
let emit: (event: ApiStreamEvent) => void
let streamId: string
let token: Promise<string | null>
const directFetch = vi.fn<typeof fetch>(async () => new Response('direct'))

const proxiedFetch = createProxiedFetch(
  {
    host: {
      async apiRequest(request) {
        asked.push(request)
        return respond()
      },
      async apiStreamStart(id, request, onEvent) {
        asked.push(request)
        streamId = id
        emit = onEvent
        const { body: _, ...head } = answer({ contentType: 'text/event-stream' })
        emit({ id, type: 'chunk', chunk: text('early,') })
        return { kind: 'stream', ...head }
      },
      apiStreamAbort: id => void aborted.push(id),
    },
    accessToken: () => token,
  },
  directFetch,
)

beforeEach(() => {
  asked.length = 0
  aborted.length = 0
  token = Promise.resolve('t1')
  respond = async () => answer()
})

test('a call reaches the host with the token, and its answer is an ordinary response', async () => {
  const response = await proxiedFetch('/api/x?y=1', { method: 'post', body: new URLSearchParams({ q: 'ä' }) })
  expect(asked).toEqual([
    {
      method: 'POST',
      path: '/api/x?y=1',
      headers: {
        authorization: 'Bearer t1',
        'content-type': 'application/x-www-form-urlencoded;charset=UTF-8',
      },
      body: text('q=%C3%A4'),
    },
  ])
  const copy = response.clone()
  expect(await response.json()).toEqual({ a: 1 })
  expect(copy).toMatchObject({ url: 'https://www.zenqo.example/api/x', redirected: true, status: 200 })
  expect(copy.headers.get('x-conversation-id')).toBe('c1')
})

test('text goes as it is, without a header that the caller did not give', async () => {
  await proxiedFetch('/api/x', { method: 'POST', body: '{"a":1}' })
  expect(asked).toEqual([{ method: 'POST', path: '/api/x', headers: { authorization: 'Bearer t1' }, body: '{"a":1}' }])
})

test("a request object's own headers and body are sent, and a caller's authorization is kept", async () => {
  token = new Promise(() => {})
  const headers = { Authorization: 'Bearer mine', 'content-type': 'text/plain' }
  await proxiedFetch(new Request('/api/x', { method: 'PUT', headers, body: 'b' }))
  expect(asked).toMatchObject([{ method: 'PUT', headers: { authorization: 'Bearer mine' }, body: text('b') }])
})

test.each([
  [204, 204],
  [101, 502],
])('status %i becomes %i', async (status, shown) => {
  respond = async () => answer({ status })
  expect((await proxiedFetch('/api/x')).status).toBe(shown)
})

test('whatever else the page calls goes out as it is', async () => {
  const options = { credentials: 'omit' } as const
  await proxiedFetch('https://auth.zenqo.example/auth/v1/user', options)
  expect(directFetch).toHaveBeenCalledWith('https://auth.zenqo.example/auth/v1/user', options)
  expect(asked).toEqual([])
})

test('an abort ends a call at once: before it is sent, while the token is looked up, and while the host is at it', async () => {
  const aborting = { name: 'AbortError', message: 'The operation was aborted.' }
  await expect(proxiedFetch('/api/x', { signal: AbortSignal.abort() })).rejects.toMatchObject(aborting)

  token = new Promise(() => {})
  const caller = new AbortController()
  const waiting = proxiedFetch('/api/x', { signal: caller.signal })
  caller.abort()
  await expect(waiting).rejects.toMatchObject(aborting)
  expect(asked).toEqual([])

  token = Promise.resolve(null)
  const second = new AbortController()
  respond = () => new Promise(() => second.abort())
  await expect(proxiedFetch('/api/x', { signal: second.signal })).rejects.toMatchObject(aborting)
  expect(asked[0]?.headers).toEqual({})
  expect(aborted).toEqual([asked[0]?.id])
})

test('a chat turn comes piece by piece, and the first ending wins', async () => {
  const response = await proxiedFetch('/api/chat', { method: 'POST' })
  emit({ id: streamId, type: 'chunk', chunk: text('late') })
  emit({ id: streamId, type: 'end' })
  emit({ id: streamId, type: 'error' })
  expect(await response.text()).toBe('early,late')
  expect(aborted).toEqual([])

  const broken = await proxiedFetch('/api/chat/turn')
  emit({ id: streamId, type: 'error' })
  await expect(broken.body!.getReader().read()).rejects.toThrow('network error')

  const caller = new AbortController()
  const stopped = await proxiedFetch('/api/chat?x', { signal: caller.signal })
  caller.abort()
  await expect(stopped.body!.getReader().read()).rejects.toMatchObject({ name: 'AbortError' })
  await (await proxiedFetch('/api/chat')).body!.cancel()
  expect(aborted).toHaveLength(2)

  await proxiedFetch('/api/chat-history')
  expect(asked.at(-1)?.path).toBe('/api/chat-history')
  expect(aborted).toHaveLength(2)
})
