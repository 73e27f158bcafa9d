import type { TurnPageContext } from '@zenqo/contracts/chat/turn-request.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import type { Stop } from '@zenqo/contracts/time.ts'
import { useMemo, useSyncExternalStore } from 'react'
import { toast } from 'sonner'
import type { AgentChatDispatch } from './chat-state.ts'
import { uploadVoiceMessage, type HeardVoice, type VoiceRecording } from './voice-uploads.ts'

/** A voice message that has not become a turn yet, or a dictation that has not been transcribed. */
export interface VoiceOutboxEntry {
  key: string
  /** The conversation that it was recorded in; null for a new chat. */
  conversationId: string | null
  recording: VoiceRecording
  /** An object URL for playback. */
  audioUrl: string | null
  peaks: readonly number[]
  durationSeconds: number
  state: 'transcribing' | 'no_speech' | 'failed'
  /** What was open when it was first sent. The user may go on to another person while it is transcribed. */
  page?: TurnPageContext
  /** The server has it, and it waits until it can be sent in its conversation. */
  upload?: HeardVoice | undefined
  /** The toast that says that it was not sent. */
  failureToast?: string | number
  /** On a dictation alone: where its words go in the conversation's draft. */
  cursor?: number
}

const { getState: list, setState: publish, subscribe } = createObservable<readonly VoiceOutboxEntry[]>([])

const entriesWithout = (key: string) => list().filter(entry => entry.key !== key)

/** The window's one outbox. It lives in memory, and a reload empties it. */
export const voiceOutbox = {
  list,
  subscribe,
  find: (key: string) => list().find(entry => entry.key === key),
  put: (entry: VoiceOutboxEntry) => publish([...entriesWithout(entry.key), entry]),
  patch: (key: string, fields: Partial<VoiceOutboxEntry>) =>
    publish(list().map(entry => (entry.key === key ? { ...entry, ...fields } : entry))),
  take(key: string): VoiceOutboxEntry | undefined {
    const entry = voiceOutbox.find(key)
    if (entry) publish(entriesWithout(key))
    return entry
  },
}

export const hasUnsentRecordings = () => list().some(({ state }) => state !== 'no_speech')

/** For when the user has written the message by hand. */
export const dropUnheardVoiceMessages = (conversationId: string | null) =>
  list()
    .filter(entry => entry.state === 'no_speech' && entry.conversationId === conversationId)
    .forEach(({ key }) => voiceOutbox.take(key))

/** The conversation in which a recording begins. A new chat can get its id before the recording ends. */
export interface RecordingOrigin {
  conversationId: string | null
}

let newChat: RecordingOrigin = { conversationId: null }

export const recordingOrigin = (conversationId: string | null): RecordingOrigin =>
  conversationId === null ? newChat : { conversationId }

/** Moves the recordings of the new chat, also one that still runs, to the id that the server has given it. */
export function assignNewChatVoiceMessages(conversationId: string): void {
  newChat.conversationId = conversationId
  newChat = { conversationId: null }
  for (const entry of list()) if (entry.conversationId === null) voiceOutbox.patch(entry.key, { conversationId })
}

export function usePendingVoiceMessages(conversationId: string | null): VoiceOutboxEntry[] {
  const all = useSyncExternalStore(voiceOutbox.subscribe, voiceOutbox.list)
  return useMemo(
    () => all.filter(entry => entry.cursor === undefined && entry.conversationId === conversationId),
    [all, conversationId],
  )
}

/** Object URLs of the messages recorded in this window, by input id, so that playback needs no download. */
const rememberedAudio = new Map<string, string>()
export const rememberVoiceAudio = (inputId: string, audioUrl: string) => void rememberedAudio.set(inputId, audioUrl)
export const voiceAudioOf = (inputId: string) => rememberedAudio.get(inputId)

const views = new Set<{ conversationId: string | null }>()

/** Registers a transcript that is on screen. It shows the messages that were not sent, so that they need no toast. */
export function viewVoiceMessages(conversationId: string | null): Stop {
  const view = { conversationId }
  views.add(view)
  for (const { failureToast, ...entry } of list())
    if (failureToast !== undefined && entry.conversationId === conversationId) toast.dismiss(failureToast)
  return () => {
    views.delete(view)
    // The user may not have seen the failure: a notice may have covered it, or it came just as they went on.
    for (const entry of list())
      if (entry.state === 'failed' && !entry.failureToast && entry.conversationId === conversationId)
        tellOfFailure(entry)
  }
}

function handleFailure(key: string): void {
  const entry = voiceOutbox.find(key)
  // Several attempts to send it can fail together.
  if (!entry || entry.state === 'failed') return
  voiceOutbox.patch(key, { state: 'failed', upload: undefined })
  tellOfFailure(entry)
}

/** Shows a toast, unless the message is in sight. A user who has gone on elsewhere believes that it is on its way. */
function tellOfFailure({ key, conversationId, page, cursor }: VoiceOutboxEntry): void {
  // A dictation is no message, and waits in its field.
  if (cursor !== undefined) return
  if ([...views].some(view => view.conversationId === conversationId)) return
  // No id of its own: a retry that fails at once would update the toast that its click has just closed.
  const failureToast = toast.error('Your voice message was not sent.', {
    duration: Infinity,
    action: { label: 'Try again', onClick: () => void transcribeVoiceMessage(key, page ?? {}) },
    cancel: { label: 'Close', onClick() {} },
  })
  voiceOutbox.patch(key, { failureToast })
}

/** Uploads an entry. Once it is heard, it waits until it can be sent in its conversation. */
export async function transcribeVoiceMessage(key: string, currentPage: TurnPageContext): Promise<void> {
  const entry = voiceOutbox.find(key)
  if (!entry) return
  voiceOutbox.patch(key, { state: 'transcribing', page: entry.page ?? currentPage })
  const outcome = await uploadVoiceMessage(entry.recording)
  if (outcome.kind === 'failed') handleFailure(key)
  else voiceOutbox.patch(key, outcome.kind === 'heard' ? { upload: outcome } : { state: outcome.kind })
}

/** Makes a message that has been heard a turn, unless an answer runs in its conversation. */
export function sendHeardVoiceMessage(entry: VoiceOutboxEntry, chat: AgentChatDispatch): void {
  const { key, upload, audioUrl, peaks, page } = entry
  if (!upload || !chat.canSendIn(entry.conversationId)) return
  // An earlier attempt may have sent it meanwhile.
  const taken = voiceOutbox.take(key)
  if (!taken) return
  const { inputId, transcript, durationSeconds } = upload
  if (audioUrl) rememberVoiceAudio(inputId, audioUrl)
  const onNoSpeech = (conversationId: string | null) =>
    voiceOutbox.put({ ...entry, conversationId, state: 'no_speech', upload: undefined })
  const voice = { inputId, transcript, durationSeconds, peaks, onNoSpeech }
  chat.sendVoiceMessage(entry.conversationId, { ...page, voice })
}

/** The same for a conversation that the user left while the message was transcribed. */
export async function sendLeftVoiceMessage(entry: VoiceOutboxEntry, chat: AgentChatDispatch): Promise<void> {
  const { key, conversationId } = entry
  if (!chat.canSendIn(conversationId)) return
  try {
    // The question is sent with all that came before it.
    if (conversationId) await chat.previewConversation(conversationId)
  } catch {
    return handleFailure(key)
  }
  sendHeardVoiceMessage(entry, chat)
}
