import type { InviteEvent } from '@zenqo/contracts/chat/ask.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { createInviteEditor, inviteObstacle } from './invite-editor.ts'

const NOW = Date.parse('2030-01-07T11:00:00.000Z')
const ID = '0190a000-0000-7000-8000-000000000001'
const event: InviteEvent = {
  title: 'Lunch',
  startIso: '2030-01-07T12:00:00.000Z',
  endIso: '2030-01-07T13:00:00.000Z',
  guests: [],
  place: null,
  conference: false,
  conferenceName: 'Video call',
  message: '',
  calendar: 'ann@x.example',
  calendarName: 'Work',
  timezone: null,
}

afterEach(() => void vi.unstubAllGlobals())

function open(time = createFakeTime(NOW)) {
  const onEnd = vi.fn<() => void>()
  return { onEnd, editor: createInviteEditor({ askId: ID, actionHash: '0', nonce: 'nonce', event }, onEnd, time) }
}

/** An ask whose version rises with each edit, and names the one that an answer must expect. */
function serve() {
  const server = { version: 0, event, state: 'open', sent: [] as string[], loses: '', isDown: false }
  const describe = () => ({
    id: ID,
    kind: 'calendar_invite',
    state: server.state,
    face: { kindLabel: 'Invite', left: 'Not now', verb: 'Send' },
    accepts: ['session'],
    actionHash: `${server.version}`,
    nonce: 'nonce',
    event: server.event,
  })
  const respond = (method = 'GET', body: Record<string, unknown> = {}) => {
    const { expected, decision, ...change } = body
    const refuse = (code: string) => Response.json({ code, ask: describe() }, { status: 409 })
    if (method === 'GET') return Response.json({ ask: describe() })
    if (server.state !== 'open') return refuse('ASK_CLOSED')
    if ((expected as { actionHash: string }).actionHash !== `${server.version}`) return refuse('ASK_CHANGED')
    if (method === 'PATCH') {
      server.version++
      server.event = { ...event, ...change }
      return Response.json({ ask: describe() })
    }
    if (decision === 'approve') server.sent.push(server.event.title)
    server.state = decision === 'approve' ? 'claimed' : 'dismissed'
    return Response.json({ status: 'accepted', ask: describe() })
  }
  vi.stubGlobal('fetch', async (_: string, { method, body }: { method?: string; body?: string }) => {
    if (server.isDown) throw new TypeError('connection lost')
    const response = respond(method, body ? JSON.parse(body) : {})
    if (server.loses !== method) return response
    server.loses = ''
    throw new TypeError('connection lost')
  })
  return server
}

test.each([
  ['a gateway’s error page', new Response('<h1>Unavailable</h1>', { status: 503 }), /^Could not reach the server/],
  ['a server error', Response.json({ code: 'INTERNAL' }, { status: 500 }), /^Could not reach the server/],
  ['a closed ask', Response.json({ code: 'ASK_CLOSED' }, { status: 409 }), /no longer waiting/],
])('declining an invite reports %s truthfully', async (_, response, issue) => {
  vi.stubGlobal('fetch', async () => response)
  const { editor } = open()
  expect(await editor.decline()).toBe(false)
  expect(editor.getState().issue).toMatch(issue)
})

test('an invite is not sent while a guest is typed but not named', async () => {
  const { editor } = open()
  editor.edit({ typedGuest: 'Gil Lev' })
  expect(await editor.send()).toBe(false)
  expect(editor.getState().issue).toBe('Check the addresses.')
})

test('an invite that is kept for later includes what was typed during its save', async () => {
  const titles: string[] = []
  const { editor, onEnd } = open()
  vi.stubGlobal('fetch', async (_: unknown, { body }: { body: string }) => {
    titles.push(JSON.parse(body).title)
    editor.edit({ title: 'Dinner at eight' })
    return Response.json({ ask: { actionHash: 'next', nonce: 'next' } })
  })
  editor.edit({ title: 'Dinner' })
  expect(await editor.keep()).toBe(true)
  expect(titles).toEqual(['Dinner', 'Dinner at eight'])
  expect(onEnd).toHaveBeenCalledOnce()
})

test('an invite takes no words while it is approved, which would not be sent, but again once that has failed', async () => {
  const { editor } = open()
  const write = () => editor.edit({ message: 'Bring your passport' })
  vi.stubGlobal('fetch', async () => {
    write()
    return Response.json({ code: 'INTERNAL' }, { status: 500 })
  })
  expect(await editor.send()).toBe(false)
  expect(editor.getState().fields.message).toBe('')
  write()
  expect(editor.getState().fields.message).toBe('Bring your passport')
})

test('an invite whose approval lost its response counts as sent', async () => {
  const server = serve()
  server.loses = 'POST'
  const { editor } = open()
  expect(await editor.send()).toBe(true)
  expect(server.sent).toEqual(['Lunch'])
})

test('while the server is unreachable, an invite is never reported as unsent', async () => {
  const server = serve()
  const { editor } = open()
  server.isDown = true
  expect(await editor.send()).toBe(false)
  expect(editor.getState().issue).toMatch(/^Could not reach the server/)
  Object.assign(server, { isDown: false, state: 'done' })
  expect(await editor.send()).toBe(true)
})

test('after a save lost its response, the invite goes out as it was edited last', async () => {
  const server = serve()
  const { editor } = open()
  server.loses = 'PATCH'
  editor.edit({ title: 'Dinner' })
  expect(await editor.send()).toBe(false)
  editor.edit({ title: 'Dinner at eight' })
  expect(await editor.send()).toBe(true)
  expect(server.sent).toEqual(['Dinner at eight'])
})

test.each([
  ['changed', { version: 7, event: { ...event, title: 'Theirs' } }, /^This invite changed/],
  ['answered', { state: 'done' }, /no longer waiting/],
])('edits of an invite that was %s elsewhere are dropped only once the user was told', async (_, state, issue) => {
  const { editor } = open()
  Object.assign(serve(), state)
  editor.edit({ title: 'Dinner' })
  expect(await editor.keep()).toBe(false)
  expect(editor.getState().issue).toMatch(issue)
  expect(await editor.keep()).toBe(true)
})

test('an invite is not sent while a time is half typed', async () => {
  const server = serve()
  const { editor } = open()
  editor.edit({ hasStart: false })
  expect(await editor.send()).toBe(false)
  expect(editor.getState().issue).toBe('Check when it starts.')
  editor.moveStart(new Date(NOW + 3_600_000))
  expect(editor.getState().issue).toBeNull()
  expect(await editor.send()).toBe(true)
  expect(server.sent).toEqual(['Lunch'])
})

test('an end that was typed beside an unreadable start is asked for again', () => {
  const { editor } = open()
  editor.edit({ hasStart: false })
  editor.edit({ endIso: '2030-01-07T23:00:00.000Z', hasEnd: true })
  editor.moveStart(new Date(NOW + 3_600_000))
  expect(inviteObstacle(editor.getState().fields, NOW)).toBe('Check when it ends.')
})

test('a moved start keeps the length of the event, or its end if that was typed first', () => {
  const { editor } = open()
  const times = () => [editor.getState().fields.startIso, editor.getState().fields.endIso].map(iso => iso.slice(5, 16))
  editor.edit({ endIso: '2030-01-15T16:00:00.000Z' })
  // "1/1" on the way to "1/15 2pm"
  for (const start of ['2030-01-01T12:00Z', '2030-01-15T12:00Z', '2030-01-15T14:00Z']) editor.moveStart(new Date(start))
  expect(times()).toEqual(['01-15T14:00', '01-15T16:00'])
  editor.leaveStart()
  editor.moveStart(new Date('2030-01-15T10:00Z'))
  expect(times()).toEqual(['01-15T10:00', '01-15T12:00'])
})

test('an invite is not sent once its start has passed', async () => {
  const server = serve()
  const time = createFakeTime(NOW)
  const { editor } = open(time)
  await time.advance(3_600_000)
  expect(await editor.send()).toBe(false)
  expect(server.sent).toEqual([])
})
