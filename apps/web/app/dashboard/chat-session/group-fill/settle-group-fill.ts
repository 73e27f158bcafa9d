import { record } from '@zenqo/contracts/json.ts'
import type { GroupFillTurn } from '@zenqo/local-db/outbox/groups/fill-turns.ts'
import { actionErrorForToolPart } from '../tool-errors.ts'
import type { ChatToolPart } from '../turns.ts'

type FillResult = Pick<GroupFillTurn, 'status' | 'error'>

export const FILL_NOT_SAVED_COPY = 'The request could not be saved. Try again.'
export const FILL_PAUSED: FillResult = { status: 'held', error: 'Request paused. Open Chat to continue.' }
const FILL_WAITING: FillResult = { status: 'held', error: 'Open Chat to continue this request.' }
const COPY = {
  partlyAdded: 'Some people could not be added. Your saved members are still here.',
  unfinished: 'The request could not finish.',
}

/** What a completed answer means for the group that it was to fill. */
export function settleGroupFillTurn(parts: readonly ChatToolPart[]): FillResult {
  const error = parts.map(failureOf).find(message => message !== null)
  if (error !== undefined) return { status: 'failed', error }
  const isDone = !parts.some(isWaiting) && parts.some(part => part.state === 'output-available')
  return isDone ? { status: 'completed', error: null } : FILL_WAITING
}

function failureOf(part: ChatToolPart): string | null {
  const error = actionErrorForToolPart(part)
  if (error) return error.message
  const { kind, status, items, message } = record(part.output) ?? {}
  if (kind === 'action_error') return (typeof message === 'string' && message) || COPY.unfinished
  if (kind !== 'mutation_receipt') return null
  const hasFailedItem = Array.isArray(items) && items.some(item => record(item)?.status === 'failed')
  return status === 'failed' || status === 'partially_applied' || hasFailedItem ? COPY.partlyAdded : null
}

function isWaiting({ state, output }: ChatToolPart): boolean {
  if (state === 'input-available' || state === 'input-streaming') return true
  const { pending, needsDevice, kind, status } = record(output) ?? {}
  return pending === true || needsDevice === true || (kind === 'approval' && status === 'pending')
}
