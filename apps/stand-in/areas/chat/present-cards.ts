/*
 * Brings the cards inside saved tool calls up to date when they are read. Outputs are handled in
 * parallel, and each is matched by its kind to the record it names. Where no current record is
 * found, the saved output stands.
 */
import { isChatActionPartV1 } from '@zenqo/contracts/chat/action-part.ts'
import type { ChatToolCall } from '@zenqo/contracts/chat/messages.ts'
import { record } from '@zenqo/contracts/json.ts'
import { approvalRecords } from '../actions/approval-records.ts'
import { readDraft } from '../actions/drafts/drafts.ts'
import { readReceipt } from '../actions/receipts/receipts.ts'
import type { AreaContext } from '../area.ts'

/** Saved tool calls with each receipt, approval and draft as it is now. */
export const withPresentCards = (server: AreaContext, calls: readonly ChatToolCall[]): Promise<ChatToolCall[]> =>
  Promise.all(
    calls.map(async call => ('output' in call ? { ...call, output: await present(server, call.output) } : call)),
  )

const presentReceipt = ({ database, owner }: AreaContext, receiptId: string) =>
  database.read(reader => readReceipt(reader, owner, receiptId))

async function present(server: AreaContext, output: unknown): Promise<unknown> {
  const fields = record(output)
  // This wrapper isn't a card itself but holds one, so it is handled before the card check and its
  // draft goes through the same function.
  if (fields?.kind === 'draft_edit_conflict')
    return { ...fields, currentDraft: await present(server, fields.currentDraft) }
  if (!isChatActionPartV1(output)) return output
  switch (output.kind) {
    case 'approval': {
      // Without a record, part falls back to the saved output. A receipt that can be read wins
      // over both.
      const { part = output, receiptId } = server.records(approvalRecords).get(output.approvalId) ?? {}
      return (receiptId && (await presentReceipt(server, receiptId))) ?? part
    }
    case 'mutation_receipt':
      return (await presentReceipt(server, output.receiptId)) ?? output
    case 'outbound_draft': {
      const draft = await readDraft(server, output.draftId)
      if (!draft) return output
      // The saved time is dropped first, so a draft that has since lost its schedule doesn't keep
      // the old one. If the current part has a time, the spread brings it in.
      const { scheduledFor: _, ...saved } = output
      return { ...saved, ...draft.part }
    }
    default:
      return output
  }
}
