/*
 * Turns HTTP requests about drafts, approvals, receipts, scheduled mail and calendar changes into
 * calls of the modules that hold the state. Each route written out here requires a signed-in user,
 * and an empty or false answer from below becomes a refusal: NOT_FOUND for what doesn't exist,
 * CONFLICT for what can't be done now. Sends and calendar operations are shared instances, the
 * same ones that confirming an approval queues work on.
 */
import { approvalDecisionSchema } from '@zenqo/contracts/chat/approval.ts'
import { operationUndoRequestSchema } from '@zenqo/contracts/chat/calendar-operation.ts'
import { receiptUndoRequestSchema } from '@zenqo/contracts/chat/mutation-receipt.ts'
import { isUuid } from '@zenqo/contracts/fields.ts'
import { readBody } from '../../http/read-body.ts'
import { defineArea } from '../area.ts'
import { calendarOperations } from './calendar/operations.ts'
import { decideApproval } from './decide-approval.ts'
import { draftRoutes } from './drafts/routes.ts'
import { scheduledSends } from './drafts/scheduled-sends.ts'
import { undoReceipt } from './receipts/undo-receipt.ts'
import { refuse } from './refuse.ts'

/** What the assistant has done or proposes: receipts, approvals, drafts, scheduled mail and calendar changes. */
export default defineArea(server => {
  const { database, signedIn } = server
  const sends = server.shared(scheduledSends)
  const operations = server.shared(calendarOperations)

  async function readSendStatus(id: string) {
    const status = await sends.status(id)
    if (!status) throw refuse('NOT_FOUND', 'This message no longer exists.')
    return status
  }

  return {
    ...draftRoutes(server),
    'POST /api/chat/actions': signedIn(async ({ request }) =>
      Response.json(await decideApproval(server, await readBody(request, approvalDecisionSchema))),
    ),
    'POST /api/chat/actions/receipts/:id/undo': signedIn(async ({ request, account, parameters: { id = '' } }) => {
      const undo = await readBody(request, receiptUndoRequestSchema)
      // An id that isn't a UUID stops here as false and gets the same answer as an unknown one,
      // without opening a transaction.
      const answer = isUuid(id) && (await database.write(transaction => undoReceipt(transaction, account, id, undo)))
      if (!answer) throw refuse('NOT_FOUND', 'This is gone.')
      return Response.json(answer)
    }),
    'GET /api/chat/actions/send-status/:id': signedIn(async ({ parameters: { id = '' } }) =>
      Response.json(await readSendStatus(id)),
    ),
    'DELETE /api/chat/actions/send-status/:id': signedIn(async ({ parameters: { id = '' } }) => {
      // The status is read first, so an unknown id gets NOT_FOUND. A message already cancelled
      // counts as success, so a repeat gets the same answer.
      const isCancelled = (await readSendStatus(id)).status === 'cancelled' || (await sends.cancel(id))
      if (!isCancelled) throw refuse('CONFLICT', 'It is too late to cancel this message.')
      return Response.json({ ok: true })
    }),
    'GET /api/chat/actions/operation-status/:id': signedIn(({ parameters: { id = '' } }) => {
      const status = operations.status(id)
      if (!status) throw refuse('NOT_FOUND', 'This calendar change no longer exists.')
      return Response.json(status)
    }),
    'POST /api/chat/actions/operation-status/:id': signedIn(async ({ request, parameters: { id = '' } }) => {
      // Read only to check its form; the value isn't used.
      await readBody(request, operationUndoRequestSchema)
      // The id is that of the undoing operation, whose own status can be followed.
      const operationId = operations.undo(id)
      if (!operationId) throw refuse('CONFLICT', 'This calendar change can’t be undone.')
      return Response.json({ ok: true, operationId })
    }),
  }
})
