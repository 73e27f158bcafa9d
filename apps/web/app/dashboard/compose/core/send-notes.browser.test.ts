import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { findUnsentMails, noteSend } from './send-notes.ts'

const SCOPE = { userId: 'user', workspaceId: 'workspace' }
const pause = () => new Promise(resolve => setTimeout(resolve, 100))

/** What a page finds that starts now. `drafts` are still drafts on the server. */
async function start(drafts: readonly string[]) {
  const time = createFakeTime()
  const found: string[] = []
  const controller = new AbortController()
  const search = findUnsentMails(
    SCOPE,
    async id => drafts.includes(id),
    ({ draftId, isScheduled }) => found.push(`${draftId} ${isScheduled ? 'scheduled' : 'now'}`),
    time,
    controller.signal,
  ).catch(() => {})
  for (let second = 0; second < 6; second++) {
    await pause()
    await time.advance(1000)
  }
  await pause()
  controller.abort()
  await search
  // They are looked up side by side.
  return found.toSorted()
}

/** Leaves a page without its last steps, as a crash does: its lock goes, and its notes stay. */
async function crash(note: () => void) {
  const frame = document.body.appendChild(document.createElement('iframe'))
  const { locks } = frame.contentWindow!.navigator
  const own = Object.getOwnPropertyDescriptor(navigator, 'locks')
  Object.defineProperty(navigator, 'locks', { configurable: true, value: locks })
  note()
  if (own) Object.defineProperty(navigator, 'locks', own)
  else Reflect.deleteProperty(navigator, 'locks')
  await pause()
  frame.remove()
  await pause()
}

test('only a mail whose page ended is reported, once, and only while it is a draft', async () => {
  const forget = noteSend(SCOPE, 'held by another window', false)
  await crash(() => {
    noteSend(SCOPE, 'lost', false)
    noteSend(SCOPE, 'lost later', true)
    noteSend(SCOPE, 'sent', false)
  })
  expect(await start(['lost', 'lost later', 'held by another window'])).toEqual(['lost later scheduled', 'lost now'])
  forget()
  expect(await start(['lost', 'held by another window'])).toEqual([])
})
