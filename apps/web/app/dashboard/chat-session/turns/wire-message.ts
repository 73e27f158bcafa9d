/*
 * Turns a chat turn into the text that the next request repeats, and cuts the added notes off
 * again for display. Notes stand in brackets after the answer, one line for tools and one for
 * files; a user's turn gets none. A tool result is tried as a feed summary, then as a counted
 * list, then as a version 1 action, and ends as plain "result". Tool output is untyped, so its
 * fields are checked before they enter a note.
 */
import type { ChatWireMessage } from '@zenqo/contracts/chat/turn-request.ts'
import { record } from '@zenqo/contracts/json.ts'
import type { AgentChatTurn, ChatToolPart } from '../turns.ts'
import { feedSourceSummary } from './feed-source-summary.ts'

const COUNTED_LISTS = ['contacts', 'emails', 'tasks', 'events']

/** A turn as the next request repeats it: tool results and files shrink to one line each. */
export function toWireMessage({ role, text, toolParts, files = [] }: AgentChatTurn): ChatWireMessage {
  if (role === 'user') return { role, content: text }
  // Joined with spaces, since TRAILING_NOTES expects the notes of all tools on a single line.
  const summaries = toolParts.map(part => `[${part.toolName}: ${summariseToolResult(part)}]`).join(' ')
  const fileList = files.length > 0 ? `[files: ${files.map(file => file.name).join(', ')}]` : ''
  const notes = [summaries, fileList].filter(Boolean)
  // With an empty text the join begins with a line break, which trim removes. The content is then
  // the notes alone.
  return { role, content: notes.length > 0 ? [text, ...notes].join('\n').trim() : text }
}

/**
 * At most two lines go, as toWireMessage adds no more. The dot stops at a line break, so
 * "Done\n[a: 3 contacts]\n[files: b.pdf]" becomes "Done". The start of the string also counts, for
 * a turn without text.
 */
const TRAILING_NOTES = /(?:(?:^|\n)\[[\w.-]+: .*\]){1,2}$/

/** What the user saw of a repeated turn: an answer without its notes on tools and files. */
export const textOfWireMessage = ({ role, content }: ChatWireMessage) =>
  role === 'user' ? content : content.replace(TRAILING_NOTES, '')

export function summariseToolResult({ toolName, output }: ChatToolPart): string {
  // Without an object to read, the note repeats the tool's name.
  if (typeof output !== 'object' || output === null) return toolName
  const result = record(output) ?? {}
  const feedSource = toolName === 'search_feed' ? feedSourceSummary(result) : null
  if (feedSource) return feedSource
  // The first list found in this order wins: 3 contacts beside 2 tasks give "3 contacts". An empty
  // list still counts, as "0 contacts".
  for (const name of COUNTED_LISTS) {
    const list = result[name]
    if (Array.isArray(list)) return `${list.length} ${name}`
  }
  return result.version === 1 ? summariseAction(result) : 'result'
}

const textOr = (value: unknown, fallback = 'unknown') => (typeof value === 'string' ? value : fallback)

const draftIdentity = ({ draftId, revision }: Record<string, unknown>) =>
  `draft_id=${textOr(draftId)} draft_revision=${typeof revision === 'number' ? revision : 'unknown'}`

function summariseAction(action: Record<string, unknown>): string {
  switch (action.kind) {
    case 'approval': {
      const draftRef = record(action.draftRef)
      // The space belongs to the optional part, so that an approval without a draft has no double
      // space.
      const draft = draftRef ? ` ${draftIdentity(draftRef)}` : ''
      const state = `action=${textOr(action.action, 'action')} status=${textOr(action.status, 'pending')}`
      return `approval approval_id=${textOr(action.approvalId)}${draft} ${state}`
    }
    case 'mutation_receipt':
      return `receipt receipt_id=${textOr(action.receiptId)} status=${textOr(action.status)}`
    case 'outbound_draft': {
      const route = `channel=${textOr(action.channel)} to=${recipientList(record(action.recipients)?.to)}`
      return `draft ${draftIdentity(action)} ${route} status=${textOr(action.status, 'draft')}`
    }
    case 'navigation': {
      const entity = typeof action.entityId === 'string' ? ` entity_id=${action.entityId}` : ''
      return `navigation page=${textOr(action.page)}${entity}`
    }
    default:
      return 'result'
  }
}

/**
 * Entries without a text label are dropped. Label "Ann" with secondary "Sales" gives "Ann
 * <Sales>", and a list that ends up empty gives "unknown".
 */
function recipientList(to: unknown): string {
  const names = (Array.isArray(to) ? to : []).flatMap(entry => {
    const { label, secondary } = record(entry) ?? {}
    if (typeof label !== 'string') return []
    return typeof secondary === 'string' ? `${label} <${secondary}>` : label
  })
  return names.join(', ') || 'unknown'
}
