/*
 * Turns changes and deletions of messages into revoke, edit and clear operations. `updateEntry`
 * sorts each change into a revoke, an edit or nothing, and `messageUpdateOps` batches the entries
 * while keeping their order.
 */
import { BODY_MAX, type MessageEditRow, type Operation } from '@zenqo/contracts/whatsapp/operations.ts'
import type { MessageChange, MessageDeletion } from './payloads.ts'
import { chunk, truncate, validJid, validMessageId } from './values.ts'

/** WhatsApp's stub type of a message that its sender deleted. */
const REVOKE_STUB_TYPE = 1

type UpdateEntry = { kind: 'revoke'; messageId: string } | { kind: 'edit'; row: MessageEditRow }

function updateEntry({ key, update }: MessageChange): UpdateEntry | null {
  if (!key || !validMessageId(key.id) || !validJid(key.remoteJid)) return null
  // Tested before the edit, so a change that carries both counts as a revoke.
  if (update?.messageStubType === REVOKE_STUB_TYPE) return { kind: 'revoke', messageId: key.id }
  const wrapped = update?.message?.editedMessage?.message
  // Goes from the innermost form outwards: `wrapped` may hold just a `protocolMessage`, and taking
  // it first would find no text.
  const edited = wrapped?.protocolMessage?.editedMessage ?? wrapped ?? update?.message?.protocolMessage?.editedMessage
  const body = edited?.conversation ?? edited?.extendedTextMessage?.text
  if (body === null || body === undefined) return null
  return { kind: 'edit', row: { chatJid: key.remoteJid, messageId: key.id, body: truncate(body, BODY_MAX) ?? '' } }
}

const revokeOps = (ids: string[]): Operation[] =>
  chunk(ids).map(messageIds => ({ kind: 'message_revokes', messageIds }))
const editOps = (edits: MessageEditRow[]): Operation[] => chunk(edits).map(rows => ({ kind: 'message_edits', rows }))

/** Groups consecutive changes of one kind only, so that an edit never overtakes the revoke of its message. */
export function messageUpdateOps(updates: readonly MessageChange[]): Operation[] {
  const ops: Operation[] = []
  const revokes: string[] = []
  const edits: MessageEditRow[] = []
  for (const entry of updates.map(updateEntry)) {
    if (entry?.kind === 'revoke') {
      // Emits the waiting edits before a revoke joins its own list; `splice(0)` hands them over
      // and empties the array. Revoke A, edits B and C, revoke D thus become [A], [B, C], [D].
      ops.push(...editOps(edits.splice(0)))
      revokes.push(entry.messageId)
    } else if (entry) {
      ops.push(...revokeOps(revokes.splice(0)))
      edits.push(entry.row)
    }
  }
  // At most one of the two lists still has entries here, so their order in this line doesn't
  // matter.
  return [...ops, ...revokeOps(revokes), ...editOps(edits)]
}

export function messageDeleteOps(deletion: MessageDeletion): Operation[] {
  if ('keys' in deletion) return revokeOps(deletion.keys.map(key => key.id).filter(validMessageId))
  return validJid(deletion.jid) ? [{ kind: 'chat_clear', chatJid: deletion.jid }] : []
}
