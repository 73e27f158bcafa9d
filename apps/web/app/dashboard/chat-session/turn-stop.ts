/*
 * Reduces a failed chat request to one reason why the answer stopped. turnStopReasonForResponse
 * prefers a reason that the body names; failing that, it passes status, code and message to
 * turnStopReasonForError, which checks for sign-in, rate limit and conflict in turn and otherwise
 * answers 'failed'. turnStopLineCoversError then keeps the same sentence from being shown twice.
 */
import {
  CHAT_TURN_STOP_COPY,
  chatTurnStopReasonOf,
  type ChatTurnStopReason,
} from '@zenqo/contracts/chat/stop-reasons.ts'
import { record } from '@zenqo/contracts/json.ts'
import { latestMemberTurn, type AgentChatTurn } from './turns.ts'

/**
 * The type admits null so that an absent error can be looked up without a check.
 */
export const TURN_STOP_SENTENCES: ReadonlySet<string | null> = new Set(Object.values(CHAT_TURN_STOP_COPY))

/** What the server's conflict messages mean when it names no reason. The first match wins. */
const CONFLICT_REASONS: [text: string, reason: ChatTurnStopReason][] = [
  ['conversation already has an active chat turn', 'busy'],
  ['initial chat turn is already terminal', 'busy'],
  ['initial chat turn was already claimed', 'busy'],
  ['initial chat turn provider boundary was already claimed', 'busy'],
  ['chat turn was already started or closed', 'busy'],
  ['chat preparation is no longer open', 'busy'],
  ['chat preparation claim is no longer owned', 'busy'],
  ['chat preparation run is no longer running', 'busy'],
  ['initiating-host continuation was already claimed', 'busy'],
  ['chat turn was cancelled before admission', 'stopped'],
  ['chat turn was cancelled before provider start', 'stopped'],
  ['chat turn was stopped', 'stopped'],
  ['local-tool continuation pointer is stale', 'changed_elsewhere'],
  ['initial chat turn binding changed', 'changed_elsewhere'],
  ['local-tool mission version is stale', 'changed_elsewhere'],
  ['local-tool state changed', 'changed_elsewhere'],
  ['initiating-host tool call is no longer awaiting this result', 'changed_elsewhere'],
  ['group context changed', 'changed_elsewhere'],
  ['exhausted its pre-provider recovery bound', 'timed_out'],
  ['exceeded its recovery bound', 'timed_out'],
  ['initial chat turn ended aborted', 'timed_out'],
]

export function turnStopReasonForError(error: {
  code?: string
  message?: string
  status?: number
}): ChatTurnStopReason {
  const { code, message = '', status } = error
  // Either the code or the status is enough, as both are optional.
  if (code === 'AUTH_REQUIRED' || status === 401) return 'signed_out'
  // Only the message tells the two limits apart; a 429 without one counts as 'too_fast'.
  if (code === 'RATE_LIMITED' || status === 429) return /daily/i.test(message) ? 'daily_limit' : 'too_fast'
  if (code === 'CONFLICT' || status === 409) {
    // A case-sensitive search within the message, so text around the phrase does no harm. A
    // conflict that matches no entry falls through to 'failed'.
    for (const [text, reason] of CONFLICT_REASONS) if (message.includes(text)) return reason
  }
  return 'failed'
}

export function turnStopReasonForResponse(status: number, body: unknown): ChatTurnStopReason {
  // When the body holds no object, the status alone decides.
  const { reason, code, message } = record(body) ?? {}
  return (
    chatTurnStopReasonOf(reason) ??
    turnStopReasonForError({
      status,
      ...(typeof code === 'string' && { code }),
      ...(typeof message === 'string' && { message }),
    })
  )
}

/** Whether the stop line under the question already says what the error row would. */
export function turnStopLineCoversError(turns: readonly AgentChatTurn[], error: string | null): boolean {
  // The error has to equal a stop sentence in full, and the latest question must carry a stop, or
  // no line stands in for the error.
  return TURN_STOP_SENTENCES.has(error) && latestMemberTurn(turns)?.stop !== undefined
}
