import { SUSPEND_EVENT } from '@zenqo/contracts/desktop/app-page-pushes.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { sleep } from '@zenqo/contracts/time.ts'
import { expect, test } from 'vitest'
import { createHeldSend } from './held-send.ts'

const HOLD_MS = 5000

function setUp(key: string) {
  const time = createFakeTime()
  const page = new EventTarget()
  const log: string[] = []
  const note = (entry: string) => () => void log.push(entry)
  const handlers = {
    prepare: async () => true,
    async dispatch({ leaving }: { leaving: boolean }) {
      log.push(leaving ? 'sent leaving' : 'sent')
      await sleep(time, 1)
      return true
    },
    cancel: note('cancel'),
    onEnd: (outcome: string) => void log.push(`adopted ${outcome}`),
    onHold() {},
    onRelease() {},
    onUndo() {},
    onFailed: note('failed'),
  }
  const composer = (...others: string[]) =>
    createHeldSend({ handlers, holdMs: HOLD_MS, keys: [key, ...others] }, time, page)
  return { time, page, log, composer }
}

test.each([
  ['the page is left', 'pagehide', 'sent leaving'],
  ['the computer goes to sleep', SUSPEND_EVENT, 'sent'],
])('as %s, two presses and a second composer send once, and a late undo does nothing', async (_, event, sent) => {
  const { time, page, log, composer } = setUp('draft:a')
  const first = composer()
  await Promise.all([first.start(), first.start()])
  await composer().start()
  page.dispatchEvent(new Event(event))
  first.undo()
  await time.advance(HOLD_MS)
  expect(log).toEqual([sent])
})

test('of two composers that prepare the same draft at once, one sends and the other reports that it did not', async () => {
  const { time, log, composer } = setUp('draft:b')
  await Promise.all([composer().start(), composer().start()])
  await time.advance(HOLD_MS)
  expect(log).toEqual(['cancel', 'failed', 'sent'])
})

test('the next composer of a thread can undo the hold of the one before', async () => {
  const { time, log, composer } = setUp('thread:b')
  await composer().start()
  const next = composer()
  next.adopt()
  next.undo()
  await time.advance(HOLD_MS)
  expect([log, next.holding()]).toEqual([['cancel', 'adopted undone'], false])
})

test.each([
  ['while it is prepared', true],
  ['during its undo window', false],
])(
  'a send whose thread is freed %s can still be undone, and the thread can send another mail, but not the same draft',
  async (when, isEarly) => {
    const thread = `thread:${when}`
    const { time, log, composer } = setUp(thread)
    const draft = `draft:${when}`
    const first = composer(draft)
    const started = first.start()
    if (!isEarly) await started
    first.free(thread)
    await started
    const next = composer()
    expect([next.holding(), composer(draft).holding()]).toEqual([false, true])
    await next.start()
    first.undo()
    await time.advance(HOLD_MS)
    expect(log).toEqual(['cancel', 'sent'])
  },
)
