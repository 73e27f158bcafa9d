/*
 * Takes voice messages through the shared outbox with a stubbed fetch, from upload to a sent turn
 * or a reported failure. The helper transcribe puts in one entry, "k", and starts its upload;
 * sentIn then plays a chat in which a single conversation accepts messages. Sending takes an entry
 * out, so the order of the sentIn calls matters.
 */
import { toast } from 'sonner'
import { afterEach, expect, test, vi } from 'vitest'
import type { AgentChatDispatch } from './chat-state.ts'
import {
  assignNewChatVoiceMessages,
  sendHeardVoiceMessage,
  sendLeftVoiceMessage,
  transcribeVoiceMessage,
  viewVoiceMessages,
  voiceOutbox,
} from './voice-outbox.ts'

const HEARD = { input: { id: 'i', status: 'read' }, transcript: ' Hello ' }
/**
 * Out of bounds on purpose: the duration is cut to 300000, 130.6 becomes 100 and -3 becomes 0.
 */
const recording = { blob: new Blob(['audio']), mime: 'audio/webm;codecs=opus', durationMs: 400_000, peaks: [130.6, -3] }

afterEach(() => {
  vi.unstubAllGlobals()
  voiceOutbox.take('k')
})

function transcribe(answer: object) {
  const fetch = vi.fn(async (_path: string, _init: { body: FormData }) => Response.json(answer))
  vi.stubGlobal('fetch', fetch)
  const entry = { key: 'k', conversationId: null, recording, audioUrl: null, peaks: [], durationSeconds: 1 }
  // The upload has to move the entry on from "failed", because a failure of an entry still in that
  // state is not reported.
  voiceOutbox.put({ ...entry, state: 'failed' })
  return { fetch, transcribed: transcribeVoiceMessage('k', { pageContext: 'profile' }) }
}

/** What is sent while that conversation is open. */
function sentIn(openConversation: string | null) {
  const sendVoiceMessage = vi.fn()
  const dispatch: Partial<AgentChatDispatch> = { sendVoiceMessage, canSendIn: id => id === openConversation }
  for (const entry of voiceOutbox.list()) sendHeardVoiceMessage(entry, dispatch as AgentChatDispatch)
  return sendVoiceMessage.mock.calls
}

test('a recording is uploaded within its bounds, and follows a new chat to its id', async () => {
  const { fetch, transcribed } = transcribe(HEARD)
  // Runs before the upload is awaited, so the entry changes conversation while it is being
  // transcribed.
  assignNewChatVoiceMessages('assigned')
  await transcribed
  expect(Object.fromEntries(fetch.mock.calls[0]![1].body)).toMatchObject({
    file: { name: 'voice.webm', type: 'audio/webm' },
    durationMs: '300000',
    peaks: JSON.stringify([100, ...Array(47).fill(0)]),
  })
  // The entry now belongs to "assigned", so an open new chat sends nothing and leaves it in the
  // outbox.
  expect(sentIn(null)).toEqual([])
  // The answer holds no duration, so the bounded one is used: 300000 ms is 300 seconds.
  const voice = { inputId: 'i', transcript: 'Hello', durationSeconds: 300 }
  expect(sentIn('assigned')).toMatchObject([['assigned', { pageContext: 'profile', voice }]])
  expect(voiceOutbox.list()).toEqual([])
})

test.each([
  ['no speech was heard', { ...HEARD, input: { reason: 'audio_no_speech' } }, 'no_speech'],
  ['the transcript is blank', { ...HEARD, transcript: ' ' }, 'failed'],
])('when %s, the recording stays for a retry', async (_, answer, state) => {
  await transcribe(answer).transcribed
  expect(voiceOutbox.list()).toMatchObject([{ state }])
  // The entry's conversation is open here, so only the missing upload holds it back.
  expect(sentIn(null)).toEqual([])
})

test.each([
  { place: 'its conversation', open: null, count: 0 },
  { place: 'another one', open: 'other', count: 1 },
])(
  'a message that fails while the user is in $place is reported once, and not in sight of it',
  async ({ open, count }) => {
    const error = vi.spyOn(toast, 'error')
    const close = viewVoiceMessages(open)
    await transcribe({}).transcribed
    expect(error).toHaveBeenCalledTimes(count)
    close()
    // In its own conversation the report comes on leaving; elsewhere it came at once, and closing
    // adds no second one.
    expect(error).toHaveBeenCalledOnce()
    error.mockRestore()
  },
)

test('attempts to send a message that fail together are reported once', async () => {
  const error = vi.spyOn(toast, 'error')
  await transcribe(HEARD).transcribed
  // A preview is made only for a conversation with an id, and the preview is what fails here.
  voiceOutbox.patch('k', { conversationId: 'left' })
  const previewConversation = () => Promise.reject(new Error('offline'))
  const chat = { canSendIn: () => true, previewConversation } as Partial<AgentChatDispatch> as AgentChatDispatch
  const entry = voiceOutbox.find('k')!
  // Both attempts wait on their own rejected preview. The first marks the entry failed, and the
  // second finds that and stays silent.
  await Promise.all([sendLeftVoiceMessage(entry, chat), sendLeftVoiceMessage(entry, chat)])
  expect(error).toHaveBeenCalledOnce()
  error.mockRestore()
})
