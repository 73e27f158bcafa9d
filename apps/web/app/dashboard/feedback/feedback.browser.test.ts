import { openTestPage } from '@zenqo/hooks/testing/open-test-page.tsx'
import { createLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import { queueFeedback, saveFeedbackDraft } from '@zenqo/local-db/outbox/feedback/feedback-row.ts'
import { makeOp } from '@zenqo/local-db/outbox/queue/outbox-op.ts'
import { closeMirror } from '@zenqo/local-db/window/close-mirror.ts'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { DELIVERY_COPY } from './delivery-copy.ts'
import { prepareScreenshot } from './form/prepare-screenshot.ts'
import { createWriteChain } from './form/write-chain.ts'
import { sendQueuedFeedback } from './send-queued-feedback.ts'

let page: Awaited<ReturnType<typeof openTestPage>>
beforeAll(async () => void (page = await openTestPage()))
afterAll(() => page.close())
afterEach(async () => {
  vi.unstubAllGlobals()
  await page.engine.exec('DELETE FROM _outbox')
})

const draft = { kind: 'idea', message: 'More than ten letters', attachDiagnostics: false } as const
const request = { requestId: crypto.randomUUID(), kind: draft.kind, message: draft.message }
const json = (status: number, body: unknown) => Response.json(body, { status })
const waits = (message: string) => ({ kind: 'transient', message })

test.each([
  [
    json(200, { status: 'sent', deliveryId: 'd' }),
    { kind: 'success', receipt: expect.objectContaining({ deliveryId: 'd' }) },
  ],
  [
    json(202, { status: 'queued' }),
    {
      ...waits(DELIVERY_COPY.queued),
      retryAt: expect.any(Number),
      retryPayload: expect.objectContaining({ explicitRetry: false }),
    },
  ],
  [json(503, { error: { code: 'delivery_expired' } }), { ...waits(DELIVERY_COPY.expired), park: true }],
  [json(401, {}), { ...waits(DELIVERY_COPY.otherAccount), retryReason: 'AUTH_REQUIRED' }],
  [json(403, {}), { ...waits(DELIVERY_COPY.failed), park: true }],
  [json(429, {}), waits(DELIVERY_COPY.failed)],
  [json(200, { status: 'sent' }), waits(DELIVERY_COPY.failed)],
  [new Response('network error', { status: 502 }), waits(DELIVERY_COPY.offline)],
  [new Response('<h1>Forbidden</h1>', { status: 403 }), waits(DELIVERY_COPY.offline)],
])('response %# gives %j', async (response, outcome) => {
  vi.stubGlobal('fetch', async () => response)
  const payload = { userId: page.userId, request, explicitRetry: true }
  expect(await sendQueuedFeedback(page.db, makeOp({ op: '', payload, workspaceId: page.workspaceId }))).toEqual(outcome)
})

test('a queued request is neither overwritten by a draft nor queued twice, and no other user writes here', async () => {
  await saveFeedbackDraft(page.db, page, draft)
  await queueFeedback(page.db, page, request)
  await saveFeedbackDraft(page.db, page, draft)
  await expect(queueFeedback(page.db, page, request)).rejects.toThrow('another window')
  await expect(saveFeedbackDraft(page.db, { ...page, userId: crypto.randomUUID() }, draft)).rejects.toThrow(
    'account changed',
  )
})

test.each([
  ['', true],
  ['Half a thought', false],
])('with the draft %j, a sign-out may delete the store: %s', async (message, isSaved) => {
  await saveFeedbackDraft(page.db, page, { ...draft, message })
  const options = { unfollowed: undefined, logger: createLogger(), time: page.time }
  expect(await closeMirror(await page.openWindow(), options)).toMatchObject({ isSaved })
})

test('a save that has not started is replaced by the next, unless another write lies between', async () => {
  const { add, save } = createWriteChain()
  const written: string[] = []
  const write = (name: string) => async () => void written.push(name)
  save(write('a'))
  save(write('ab'))
  void add(write('clear'))
  save(write('c'))
  await add(write('queue'))
  expect(written).toEqual(['ab', 'clear', 'c', 'queue'])
})

test('a large screenshot is scaled down, and a file that is not what it claims is refused', async () => {
  const canvas = new OffscreenCanvas(3000, 1500)
  canvas.getContext('2d')
  const png = await canvas.convertToBlob()
  // The cut would fall into the last character, and the database takes no half of one.
  const longName = `${'a'.repeat(149)}😀.png`
  const { data, name } = await prepareScreenshot(new File([png], longName, { type: 'image/png' }))
  const { width, height } = await createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob())
  expect([width, height, name]).toEqual([2000, 1000, 'a'.repeat(149)])
  await expect(prepareScreenshot(new File([png], 'a.jpg', { type: 'image/jpeg' }))).rejects.toThrow(
    'PNG or JPEG screenshot',
  )
})
