import type { InviteEvent } from '@zenqo/contracts/chat/ask.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { createInviteEditor } from './invite-editor.ts'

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

test.each([
  ['a gateway’s error page', new Response('<h1>Unavailable</h1>', { status: 503 }), /^Could not reach the server/],
  ['a closed ask', Response.json({ code: 'ASK_CLOSED' }, { status: 409 }), /no longer waiting/],
])('declining an invite reports %s truthfully', async (_, response, issue) => {
  vi.stubGlobal('fetch', async () => response)
  const editor = createInviteEditor({ askId: 'ask', actionHash: 'hash', nonce: 'nonce', event }, () => {})
  expect(await editor.decline()).toBe(false)
  expect(editor.getState().issue).toMatch(issue)
})

test('an invite that is kept for later includes what was typed during its save', async () => {
  const titles: string[] = []
  const onEnd = vi.fn()
  const editor = createInviteEditor({ askId: 'ask', actionHash: 'hash', nonce: 'nonce', event }, onEnd)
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
