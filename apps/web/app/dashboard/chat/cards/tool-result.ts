import { isChatActionPartV1, type ChatActionPart } from '@zenqo/contracts/chat/action-part.ts'
import { outboundDraftSchema, type OutboundDraft } from '@zenqo/contracts/chat/outbound-draft.ts'
import {
  errandResultSchema,
  pendingJobSchema,
  slotsResultSchema,
  type PendingJob,
  type SlotsResult,
} from '@zenqo/contracts/chat/tool-results.ts'
import { record } from '@zenqo/contracts/json.ts'
import { actionErrorForToolPart } from '../../chat-session/tool-errors.ts'
import type { ActionError, ChatToolPart } from '../../chat-session/turns.ts'
import { needsDeviceError, profileRefreshError, unsupportedResultError } from './client-errors.ts'

/** These change data, so a result that can't be read must not pass in silence. */
const ACTION_TOOLS = new Set(['manage_tasks', 'take_action', 'remember', 'save_person', 'dismiss_person'])

export interface Errand {
  ref: string
  title: string
  settingUp: boolean
}

/** What a tool call has to show. Asks are not among it: they appear as toasts. */
type ToolResult =
  | Exclude<ChatActionPart, { kind: 'ask_approval' }>
  | { kind: 'failure'; error: ActionError }
  | { kind: 'pending_job'; job: PendingJob }
  | { kind: 'errand'; errand: Errand }
  | { kind: 'slots'; result: SlotsResult }
  | { kind: 'draft_edit_conflict'; currentDraft: OutboundDraft | undefined }

export const effectiveToolName = ({ toolName, toolCallId }: ChatToolPart) =>
  toolName || /^tool-(.+)/.exec(toolCallId)?.[1] || 'unknown'

export const asPendingJob = (output: unknown) => pendingJobSchema.safeParse(output).data

export function asErrand(toolName: string, output: unknown): Errand | undefined {
  const result = toolName === 'errand' ? errandResultSchema.safeParse(output).data : undefined
  return result && { ...result.errand, settingUp: result.settingUp }
}

export function draftEditConflict(output: unknown) {
  const { kind, currentDraft } = record(output) ?? {}
  if (kind !== 'draft_edit_conflict') return undefined
  return { currentDraft: outboundDraftSchema.safeParse(currentDraft).data }
}

/** The people whose private notes a draft quotes. */
export function disclosedNoteNames(output: unknown): string[] {
  const notes = record(output)?.disclosedNotes
  const names = (Array.isArray(notes) ? notes : []).map(note => record(note)?.contactName)
  return [...new Set(names.flatMap(name => (typeof name === 'string' && name.trim()) || []))]
}

const failure = (error: ActionError): ToolResult => ({ kind: 'failure', error })

/** Undefined for a call that shows nothing, as most reads do. */
export function readToolResult(part: ChatToolPart): ToolResult | undefined {
  const error = actionErrorForToolPart(part)
  if (error) return failure(error)
  const { output } = part
  if (output == null) return undefined

  const toolName = effectiveToolName(part)
  const { needsDevice, summary, status, reason, kind } = record(output) ?? {}
  if (needsDevice === true) return failure(needsDeviceError(toolName, summary))
  if (isChatActionPartV1(output)) return output.kind === 'ask_approval' ? undefined : output

  const job = asPendingJob(output)
  if (job) return { kind: 'pending_job', job }
  const errand = asErrand(toolName, output)
  if (errand) return { kind: 'errand', errand }
  if (toolName === 'refresh_contact_intel' && status === 'failed') return failure(profileRefreshError(toolName, reason))
  if (toolName === 'find_slots') {
    const result = slotsResultSchema.safeParse(output).data
    return result?.slots.length ? { kind: 'slots', result } : undefined
  }

  if (!ACTION_TOOLS.has(toolName) || (toolName === 'take_action' && kind === 'missing_decision')) return undefined
  const conflict = draftEditConflict(output)
  if (conflict) return { kind: 'draft_edit_conflict', ...conflict }
  return failure(unsupportedResultError(toolName, 'The action returned an unsupported result.'))
}
