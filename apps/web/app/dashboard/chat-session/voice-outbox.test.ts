import { afterEach, expect, test, vi } from 'vitest'
import { assignNewChatVoiceMessages, deliverVoiceMessage, voiceOutbox } from './voice-outbox.ts'

const HEARD = { input: { id: 'i', status: 'read' }, transcript: ' Hello ' }
const recording = { blob: new Blob(['audio']), mime: 'audio/webm;codecs=opus', durationMs: 400_000, peaks: [130.6, -3] }

afterEach(() => {
  vi.unstubAllGlobals()
  voiceOutbox.take('k')
})

function deliver(answer: object, openConversation: string | null) {
  const fetch = vi.fn(async (_path: string, _init: { body: FormData }) => Response.json(answer))
  vi.stubGlobal('fetch', fetch)
  const send = vi.fn()
  voiceOutbox.put({
    key: 'k',
    conversationId: null,
    recording,
    audioUrl: null,
    peaks: [],
    durationSeconds: 1,
    state: 'failed',
  })
  return {
    fetch,
    send,
    outcome: deliverVoiceMessage('k', { pageContext: 'profile' }, send, id => id === openConversation),
  }
}

test('a recording is uploaded within its bounds, and follows a new chat to its id', async () => {
  const { fetch, send, outcome } = deliver(HEARD, 'assigned')
  assignNewChatVoiceMessages('assigned')
  await outcome
  expect(Object.fromEntries(fetch.mock.calls[0]![1].body)).toMatchObject({
    file: { name: 'voice.webm', type: 'audio/webm' },
    durationMs: '300000',
    peaks: JSON.stringify([100, ...Array(47).fill(0)]),
  })
  expect(send.mock.calls).toMatchObject([[{ inputId: 'i', transcript: 'Hello', durationSeconds: 300 }, {}]])
  expect(voiceOutbox.list()).toEqual([])
})

test('a recording that is heard while another conversation is open is sent later, about the page that was open', async () => {
  const { fetch, send, outcome } = deliver(HEARD, 'other')
  await outcome
  expect(send).not.toHaveBeenCalled()
  await deliverVoiceMessage('k', { pageContext: 'inbox' }, send, id => id === null)
  expect(send.mock.calls).toEqual([[expect.anything(), { pageContext: 'profile' }]])
  expect(fetch).toHaveBeenCalledOnce()
})

test.each([
  ['no speech was heard', { ...HEARD, input: { reason: 'audio_no_speech' } }, 'no_speech'],
  ['the transcript is blank', { ...HEARD, transcript: ' ' }, 'failed'],
])('when %s, the recording stays for a retry', async (_, answer, state) => {
  const { send, outcome } = deliver(answer, null)
  await outcome
  expect(voiceOutbox.list()).toMatchObject([{ state }])
  expect(send).not.toHaveBeenCalled()
})
