import type { CanonicalChatMessage, ChatToolCall } from '@zenqo/contracts/chat/messages.ts'
import { record } from '@zenqo/contracts/json.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { KeptTranscript, TranscriptKeep } from '../transcript-store.ts'

/** A slow disk must not hold up the request to the server. */
export const KEPT_READ_BUDGET_MS = 150
/** For when that request has failed. */
export const KEPT_FALLBACK_BUDGET_MS = 2000

/** Null when the copy is missing or late. */
export function readKeptTranscript(
  { store, owner }: TranscriptKeep,
  conversationId: string,
  time: Time,
  budgetMs: number,
) {
  return new Promise<KeptTranscript | null>(resolve => {
    const timer = time.after(budgetMs, () => resolve(null))
    void store.read(owner, conversationId).then(transcript => {
      timer.cancel()
      resolve(transcript)
    })
  })
}

function isPendingApproval({ output }: ChatToolCall): boolean {
  const { kind, status } = record(output) ?? {}
  return kind === 'approval' && status === 'pending'
}

/** A kept approval may have been decided since, so it shows only with the server's history. */
export function heldForDevicePaint(messages: CanonicalChatMessage[]): CanonicalChatMessage[] {
  return messages.map(message =>
    message.toolCalls?.some(isPendingApproval)
      ? { ...message, toolCalls: message.toolCalls.filter(call => !isPendingApproval(call)) }
      : message,
  )
}
