/*
 * Picks the tool results of a turn that deserve a card and merges those about the same draft.
 * Other parts are keyed by their tool call.
 */
import type { OutboundDraft } from '@zenqo/contracts/chat/outbound-draft.ts'
import type { ChatToolPart } from '../../chat-session/turns.ts'
import { readToolResult } from './tool-result.ts'

interface CardEntry {
  key: string
  part: ChatToolPart
}

interface Surface {
  canDispatchUserTurn: boolean
}

export function shouldPresentToolResultCard(part: ChatToolPart, { canDispatchUserTurn }: Surface): boolean {
  const result = part.toolName === 'report_work' ? undefined : readToolResult(part)
  // Picking a slot sends a user turn, so slots are left out where that can't be done.
  return result !== undefined && (result.kind !== 'slots' || canDispatchUserTurn)
}

function draftOf(part: ChatToolPart): OutboundDraft | undefined {
  const result = readToolResult(part)
  if (result?.kind === 'draft_edit_conflict') return result.currentDraft
  return result?.kind === 'outbound_draft' ? result : undefined
}

/** The cards of a turn. Each draft shows once: where it first appeared, in its newest revision. */
export function presentToolResultCards(parts: readonly ChatToolPart[], surface: Surface): CardEntry[] {
  const cards = new Map<string, { part: ChatToolPart; revision: number }>()
  for (const part of parts) {
    if (!shouldPresentToolResultCard(part, surface)) continue
    const draft = draftOf(part)
    const key = draft ? `draft:${draft.channel}:${draft.draftId}` : `tool:${part.toolCallId}`
    const revision = draft?.revision ?? 0
    // On a tie the later part wins. Setting an existing key in a `Map` keeps its position, so the
    // newer revision appears where the draft first did.
    if (revision >= (cards.get(key)?.revision ?? 0)) cards.set(key, { part, revision })
  }
  return Array.from(cards, ([key, { part }]) => ({ key, part }))
}
