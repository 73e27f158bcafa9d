import { afterEach, expect, test, vi } from 'vitest'
import { deliverDictation } from './dictations.ts'
import { assignNewChatVoiceMessages, voiceOutbox } from './voice-outbox.ts'

afterEach(() => void vi.unstubAllGlobals())

test('a dictation outlasts a failure, and its words go to the conversation that it was made in', async () => {
  const fetch = vi.fn(async () => Response.json({}, { status: 503 }))
  vi.stubGlobal('fetch', fetch)
  const recording = { blob: new Blob(['audio']), mime: 'audio/webm', durationMs: 1000, peaks: [] }
  const entry = { key: 'k', conversationId: null, recording, audioUrl: null, peaks: [], durationSeconds: 1 }
  voiceOutbox.put({ ...entry, state: 'transcribing', cursor: 3 })
  const insert = vi.fn()
  await deliverDictation('k', insert)
  expect(voiceOutbox.list()).toMatchObject([{ state: 'failed' }])

  fetch.mockImplementation(async () => Response.json({ text: 'Hello' }))
  const retried = deliverDictation('k', insert)
  assignNewChatVoiceMessages('assigned')
  await retried
  expect(insert.mock.calls).toEqual([['assigned', 'Hello', 3]])
  expect(voiceOutbox.list()).toEqual([])
})
