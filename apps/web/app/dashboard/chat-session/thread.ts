/*
 * Works out what the chat thread shows around its turns: a line for work left open by the last
 * turn, the question that may be edited, and a running count of submissions. threadOpenWork takes
 * the open work from the last turn, and threadWorkingLine gives such a state its label.
 */
import type { OpenWork } from '@zenqo/contracts/chat/messages.ts'
import { isCanonicalMessageId, latestMemberTurn, type AgentChatTurn, type ChatStatus } from './turns.ts'

export const OPEN_WORK_LABEL = 'Working on your request'
export const OPEN_WORK_DONE_LABEL = 'Completed'

export interface ThreadOpenWork extends OpenWork {
  /** An empty answer, which the transcript leaves out in favor of the working line. */
  hiddenId: string | null
}

export function threadOpenWork(turns: readonly AgentChatTurn[], busy: boolean): ThreadOpenWork | undefined {
  const last = turns.at(-1)
  if (busy || !last?.openWork) return undefined
  const { state } = last.openWork
  if (last.role === 'user') return { state, hiddenId: null }
  // Text of nothing but whitespace counts as empty. An answer with text, files or documents speaks
  // for itself, so the function returns undefined for it.
  const isSilent = !last.streaming && !last.text.trim() && !last.files?.length && !last.documents?.length
  return isSilent ? { state, hiddenId: last.id } : undefined
}

export interface WorkingLine {
  label?: string
  settled?: boolean
}

export function threadWorkingLine(thinking: boolean, openWork: OpenWork | undefined): WorkingLine | undefined {
  if (thinking) return {}
  if (openWork?.state === 'open') return { label: OPEN_WORK_LABEL }
  // A 'failed' state has no branch here and so gives no line.
  if (openWork?.state === 'completed') return { label: OPEN_WORK_DONE_LABEL, settled: true }
  return undefined
}

/** Only the latest question can be edited, and only once the server knows its id. */
export function editableMemberTurnId(turns: readonly AgentChatTurn[], busy: boolean): string | undefined {
  const id = busy ? undefined : latestMemberTurn(turns)?.id
  return id !== undefined && isCanonicalMessageId(id) ? id : undefined
}

export interface SendCounter {
  status: ChatStatus
  count: number
}

export function nextSendCounter(seen: SendCounter, status: ChatStatus): SendCounter {
  // Repeating a status returns the same object and counts nothing; submitted, streaming, submitted
  // counts two sends.
  if (status === seen.status) return seen
  return { status, count: seen.count + (status === 'submitted' ? 1 : 0) }
}
