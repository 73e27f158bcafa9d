import {
  receiptUndoAnswerSchema,
  type MutationReceipt,
  type ReceiptUndoRequest,
} from '@zenqo/contracts/chat/mutation-receipt.ts'
import type { UndoReceipt } from '../../message/callbacks.ts'
import { CARD_ROUTES, messageOr, UNREACHABLE_COPY, type CardServer } from '../card-server.ts'
import { createCardStore } from '../card-store.ts'

const REFUSED_COPY = 'Could not undo this change.'

export function createReceiptStore(given: MutationReceipt, server: CardServer) {
  const { store, update, run } = createCardStore(given, receipt => ({ receipt }))

  const undoOnServer: UndoReceipt = async ({ receiptId }, body) => {
    const post = () => server.request(CARD_ROUTES.undoReceipt(receiptId), receiptUndoAnswerSchema, { body })
    // Only the response may have been lost. A repeated undo changes nothing more, and returns the receipt.
    const reply = (await post()) ?? (await post())
    if (!reply) throw new Error(UNREACHABLE_COPY)
    if (!reply.isAccepted || !reply.body.receipt) throw new Error(reply.body.message || REFUSED_COPY)
    return reply.body.receipt
  }

  return {
    ...store,
    /** A group's receipt passes `perform`, which also takes the memberships out of the mirror. */
    undo: (request: ReceiptUndoRequest, perform = undoOnServer) =>
      run(async () => {
        try {
          update({ receipt: await perform(store.getState().receipt, request) })
        } catch (error) {
          update({ error: messageOr(error, UNREACHABLE_COPY) })
        }
      }),
  }
}
