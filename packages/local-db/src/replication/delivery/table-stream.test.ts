import { systemTime } from '@zenqo/contracts/time.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createLater } from '../../engine/testing/later.ts'
import { type ChangeBatch, openTableStream } from './table-stream.ts'

const HEADERS = { 'electric-handle': 'h', 'electric-schema': '{}' }
const upToDate = (lsn: number) => ({ headers: { control: 'up-to-date', global_last_seen_lsn: String(lsn) } })
const answer = (body: unknown, offset = '0_0') =>
  // A cache would answer with one and the same cursor.
  Response.json(body, { headers: { ...HEADERS, 'electric-offset': offset, 'electric-cursor': '7' } })

/** A stream whose requests the test answers, in whatever order. */
function openStream() {
  const controller = new AbortController()
  onTestFinished(() => controller.abort())
  const asked: { url: URL; answer: (response: Response) => void }[] = []
  const batches: ChangeBatch[] = []
  const onLost = vi.fn(() => controller.abort())
  const stream = openTableStream({
    url: 'http://server/api/data/shapes/tasks?columns=id',
    position: null,
    request: url => new Promise(resolve => asked.push({ url: new URL(url), answer: resolve })),
    onBatch: async batch => void batches.push(batch),
    onLost,
    onError: error => expect.unreachable(error.message),
    signal: controller.signal,
    time: systemTime,
  })
  /** Waits for a request that has the parameter, and takes it. */
  const next = (parameter: string) =>
    vi.waitFor(() => {
      const request = asked.find(({ url }) => url.searchParams.has(parameter)) ?? expect.unreachable()
      asked.splice(asked.indexOf(request), 1)
      return request
    })
  return { stream, batches, next, onLost }
}
const subset = { where: 'completed = false', orderBy: 'id ASC', limit: 500 }
const metadata = { xmin: '3', xmax: '3', xip_list: [], snapshot_mark: 1, database_lsn: '3' }

test('a change that arrives while a page is read is handed over after the page is saved', async () => {
  const { stream, batches, next } = openStream()
  ;(await next('offset')).answer(answer([upToDate(1)]))
  await vi.waitFor(() => expect(batches).toHaveLength(1))

  const saved = createLater()
  const page = stream.readSubset(subset, async ({ rows }) => {
    await saved.outcome
    return rows.length
  })
  const pageRequest = await next('subset__where')
  const change = { key: 'a', value: { id: 'a' }, headers: { operation: 'update', lsn: '3', txids: [3] } }
  ;(await next('live')).answer(answer([change, upToDate(4)], '3_0'))
  pageRequest.answer(answer({ metadata, data: [{ key: 'a', value: { id: 'a' }, headers: { operation: 'insert' } }] }))
  await new Promise(resolve => setTimeout(resolve, 20))
  expect(batches).toHaveLength(1)
  saved.succeed()
  expect(await page).toBe(1)
  await vi.waitFor(() => expect(batches).toHaveLength(2))
  expect(batches[1]).toMatchObject({ changes: [change], position: { handle: 'h', offset: '3_0' }, upToDateAt: '4' })
})

test('a second stream of the same table learns at once that nothing is new', async () => {
  for (let round = 0; round < 2; round++) {
    const { batches, next } = openStream()
    ;(await next('offset')).answer(answer([upToDate(1)]))
    await vi.waitFor(() => expect(batches).toHaveLength(1))
    ;(await next('live')).answer(answer([upToDate(1)]))
    await vi.waitFor(() => expect(batches).toHaveLength(2))
  }
})

test.each(['live', 'subset__where'])(
  'a position that is void is told, also when the client hears it with a %s',
  async by => {
    const { stream, next, onLost } = openStream()
    ;(await next('offset')).answer(answer([upToDate(1)]))
    const live = await next('live')
    const page = stream.readSubset(subset, async () => {}).catch(() => 'failed')
    const request = by === 'live' ? live : await next(by)
    request.answer(new Response('[]', { status: 409, headers: { 'electric-handle': 'other' } }))
    await vi.waitFor(() => expect(onLost).toHaveBeenCalledOnce())
    if (by !== 'live') expect(await page).toBe('failed')
  },
)
