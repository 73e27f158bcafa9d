import { afterEach, expect, test, vi } from 'vitest'
import { deliverDictation, followDraftEdit } from './dictations.ts'
import { assignNewChatVoiceMessages, voiceOutbox } from './voice-outbox.ts'

afterEach(() => void vi.unstubAllGlobals())

function keepDictation(key: string, cursor: number) {
  const recording = { blob: new Blob(['audio']), mime: 'audio/webm', durationMs: 1000, peaks: [] }
  const entry = { key, conversationId: null, recording, audioUrl: null, peaks: [], durationSeconds: 1 }
  voiceOutbox.put({ ...entry, state: 'transcribing', cursor })
}

test('a dictation outlasts a failure, and its words go to the conversation that it was made in', async () => {
  const fetch = vi.fn(async () => Response.json({}, { status: 503 }))
  vi.stubGlobal('fetch', fetch)
  keepDictation('k', 3)
  const insert = vi.fn(() => 5)
  await deliverDictation('k', insert)
  expect(voiceOutbox.list()).toMatchObject([{ state: 'failed' }])

  fetch.mockImplementation(async () => Response.json({ text: 'Hello' }))
  const retried = deliverDictation('k', insert)
  assignNewChatVoiceMessages('assigned')
  await retried
  expect(insert.mock.calls).toEqual([['assigned', 'Hello', 3]])
  expect(voiceOutbox.list()).toEqual([])
})

test.each([
  ['one', 'two', 'three'],
  ['three', 'two', 'one'],
  ['two', 'three', 'one'],
])('dictations at one place keep their order when they are transcribed as %s, %s, %s', async (...transcribed) => {
  for (const key of ['one', 'two', 'three']) keepDictation(key, 0)
  let draft = '.'
  for (const text of transcribed) {
    vi.stubGlobal('fetch', async () => Response.json({ text }))
    await deliverDictation(text, (_, heard, cursor) => {
      draft = draft.slice(0, cursor) + heard + draft.slice(cursor)
      return heard.length
    })
  }
  expect(draft).toBe('onetwothree.')
})

test.each([
  ['Please call Nathan', 'Please call Nathan[heard]'],
  ['cal Nathan tomorrow', 'cal Nathan[heard] tomorrow'],
  ['cal Nat', 'cal Nat[heard]'],
  ['', '[heard]'],
  ['ask Ann', 'ask Ann[heard]'],
])('a dictation after "cal Nathan" whose text becomes "%s" gives "%s"', async (after, expected) => {
  vi.stubGlobal('fetch', async () => Response.json({ text: '[heard]' }))
  keepDictation('k', 'cal Nathan'.length)
  followDraftEdit(null, 'cal Nathan', after)
  const insert = vi.fn(() => 0)
  await deliverDictation('k', insert)
  const [[, heard, cursor]] = insert.mock.calls as unknown as [[null, string, number]]
  expect(after.slice(0, cursor) + heard + after.slice(cursor)).toBe(expected)
})
