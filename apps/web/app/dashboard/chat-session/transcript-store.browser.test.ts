/*
 * Runs the transcript store against a real browser database with a random name, deleted when the
 * test finishes. Each call of the function that windowsOfOneDatabase returns makes a separate
 * store with its own record of sweeps, while the data is shared.
 */
import { expect, onTestFinished, test } from 'vitest'
import { createTranscriptDatabase } from '../../session/chat-transcripts.ts'
import { createTranscriptStore, KEPT_TRANSCRIPT_MAX_BYTES } from './transcript-store.ts'

const ann = { userId: 'ann', workspaceId: 'w' }
const copy = (fetchedAt: number, bytes = 1) => ({ messages: [], updatedAt: null, fetchedAt, bytes })

/** Each call opens the same database, as another window would. */
function windowsOfOneDatabase() {
  const name = crypto.randomUUID()
  // Shared by the windows of one test, so usedAt values rise strictly and eviction doesn't hang on
  // real time.
  let clock = 0
  onTestFinished(async () => void (await createTranscriptDatabase(name).delete()))
  return () => {
    const database = createTranscriptDatabase(name)
    return { database, ...createTranscriptStore(database, () => ++clock) }
  }
}

test('an older read never replaces a copy, and an oversized one removes it', async () => {
  const store = windowsOfOneDatabase()()
  // Whichever write runs first, the copy fetched at 5 remains.
  await Promise.all([store.write(ann, 'c', copy(5)), store.write(ann, 'c', copy(4))])
  expect(await store.read(ann, 'c')).toEqual(copy(5))
  await store.write(ann, 'c', copy(6, KEPT_TRANSCRIPT_MAX_BYTES + 1))
  expect(await store.read(ann, 'c')).toBeNull()
})

test('the 41st copy evicts the least recently used', async () => {
  const store = windowsOfOneDatabase()()
  for (let n = 0; n < 40; n++) await store.write(ann, `c${n}`, copy(n))
  // c0 to c39 were used at 1 to 40. This read moves c0 to 41, which leaves c1 as the oldest.
  await store.read(ann, 'c0')
  await store.write(ann, 'c40', copy(40))
  const ids = (await store.list(ann)).map(meta => meta.conversationId)
  expect([ids.length, ids.includes('c0'), ids.includes('c1')]).toEqual([40, true, false])
})

test("another user's first operation sweeps the copies away", async () => {
  const openWindow = windowsOfOneDatabase()
  await openWindow().write(ann, 'c', copy(1))
  // The sweep compares user ids alone, so another workspace of ann's removes nothing.
  await openWindow().list({ ...ann, workspaceId: 'other' })
  expect(await openWindow().list(ann)).toHaveLength(1)
  await openWindow().list({ userId: 'bo', workspaceId: 'w' })
  expect(await openWindow().list(ann)).toEqual([])
})

test('after a deletion no window writes again', async () => {
  const openWindow = windowsOfOneDatabase()
  const [first, second] = [openWindow(), openWindow()]
  await second.write(ann, 'c', copy(1))
  expect(await first.database.delete()).toBe('deleted')
  await Promise.all([first.write(ann, 'c', copy(2)), second.write(ann, 'c', copy(2))])
  // A fresh window would see anything that the two late writes had stored.
  expect(await openWindow().list(ann)).toEqual([])
})
