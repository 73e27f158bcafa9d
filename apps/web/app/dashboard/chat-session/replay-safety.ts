import { record } from '@zenqo/contracts/json.ts'
import type { AgentChatTurn, ChatToolPart } from './turns.ts'

export const REPLAY_SAFE_READ_TOOLS: ReadonlySet<string> = new Set([
  'report_work',
  'search_contacts',
  'count_contacts',
  'query_companies',
  'search_emails',
  'get_contact_detail',
  'get_calendar',
  'find_slots',
  'list_tasks',
  'search_feed',
  'get_network_overview',
  'get_groups',
  'get_group_members',
  'get_timeline',
  'get_email_thread',
  'get_meeting_brief',
  'find_intro_paths',
  'refresh_contact_intel',
])

const WRITE_RESULT_KINDS: ReadonlySet<unknown> = new Set(['mutation_receipt', 'approval', 'draft', 'outbound_draft'])

/** A tool of an outside connector is named "connector__action". */
export const isConnectorTool = (toolName: string) => toolName.includes('__')

export const isReplaySafeReadTool = (toolName: string) =>
  REPLAY_SAFE_READ_TOOLS.has(toolName) || isConnectorTool(toolName)

/** Whether asking the same question again would repeat no change. */
export function isReplaySafeToolTurn(parts: readonly ChatToolPart[]): boolean {
  return parts.every(
    ({ toolName, output, error }) =>
      isReplaySafeReadTool(toolName) && !WRITE_RESULT_KINDS.has(record(output)?.kind) && error?.retry !== 'unsafe',
  )
}

/** Whether the answers to the latest question have changed nothing. */
export const isLatestReplaySafe = (turns: readonly AgentChatTurn[]): boolean =>
  turns.slice(turns.findLastIndex(turn => turn.role === 'user') + 1).every(turn => isReplaySafeToolTurn(turn.toolParts))
