import { useMemo, useSyncExternalStore } from 'react'
import { voiceOutbox, type VoiceOutboxEntry } from './voice-outbox.ts'
import { DICTATION_FAILED, dictationOutcome } from './voice-uploads.ts'

// A dictation waits in the voice outbox until it is transcribed, so that a failure doesn't cost what was said.

type State = VoiceOutboxEntry['state']

const keysOf = (entries: readonly VoiceOutboxEntry[], conversationId: string | null, state: State) =>
  entries
    .filter(entry => entry.cursor !== undefined && entry.state === state && entry.conversationId === conversationId)
    .map(entry => entry.key)

/** The keys of a conversation's dictations in this state. */
export function useDictations(conversationId: string | null, state: State): string[] {
  const entries = useSyncExternalStore(voiceOutbox.subscribe, voiceOutbox.list)
  return useMemo(() => keysOf(entries, conversationId, state), [entries, conversationId, state])
}

/** For when the user has deleted them, or written the message by hand. */
export const dropFailedDictations = (conversationId: string | null) =>
  keysOf(voiceOutbox.list(), conversationId, 'failed').forEach(voiceOutbox.take)

/** Keeps each dictation at its words while the user edits the conversation's draft around them. */
export function followDraftEdit(conversationId: string | null, before: string, after: string): void {
  let start = 0
  while (start < before.length && before[start] === after[start]) start += 1
  for (const { key, cursor, ...entry } of voiceOutbox.list())
    if (entry.conversationId === conversationId && cursor !== undefined && cursor > start)
      voiceOutbox.patch(key, { cursor: Math.max(start, cursor + after.length - before.length) })
}

/**
 * Transcribes a dictation. `insert` gets its words, and the conversation and the place in whose draft they belong. It
 * returns by how much the draft has grown.
 */
export async function deliverDictation(
  key: string,
  insert: (conversationId: string | null, heard: string, cursor: number) => number,
): Promise<void> {
  const recording = voiceOutbox.find(key)?.recording
  if (!recording) return
  voiceOutbox.patch(key, { state: 'transcribing' })
  const heard = await dictationOutcome(recording)
  if (heard === DICTATION_FAILED) return voiceOutbox.patch(key, { state: 'failed' })
  const entries = voiceOutbox.list()
  const index = entries.findIndex(entry => entry.key === key)
  const entry = voiceOutbox.take(key)
  if (!entry || typeof heard !== 'string') return
  const { conversationId, cursor = 0 } = entry
  const growth = insert(conversationId, heard, cursor)
  // Dictations at the same place keep the order in which they were spoken, whichever is transcribed first.
  for (const [otherIndex, other] of entries.entries()) {
    if (other.cursor === undefined || other.conversationId !== conversationId) continue
    if (other.cursor > cursor || (other.cursor === cursor && otherIndex > index))
      voiceOutbox.patch(other.key, { cursor: other.cursor + growth })
  }
}
