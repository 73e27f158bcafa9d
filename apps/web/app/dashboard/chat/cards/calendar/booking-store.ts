import { CALENDAR_ACTIONS } from '@zenqo/contracts/chat/action-catalogue.ts'
import { approvalAnswerSchema, type Approval, type ApprovalAnswer } from '@zenqo/contracts/chat/approval.ts'
import { operationStatusSchema } from '@zenqo/contracts/chat/calendar-operation.ts'
import { postDecision, type Decision } from '../approvals/approval-rules.ts'
import { CARD_ROUTES, pollUntil, type CardServer, type Reply } from '../card-server.ts'
import { createCardStore } from '../card-store.ts'
import { canUndo, followUndo, initialBooking, withStatus, type Booking } from './booking-state.ts'

const COPY = {
  refused: 'Could not confirm this calendar change.',
  unverified: 'The calendar response could not be verified. Reload the conversation to check its result.',
  stalled: 'Still waiting for your calendar. Check again.',
  undoFailed: 'Could not confirm Undo. Try again.',
}

/** A confirm that may have gone through must not offer its button again, or the meeting could be booked twice. */
const unconfirmed = (approval: Approval): Approval => ({ ...approval, status: 'indeterminate' })

function afterDecision(approval: Approval, decision: Decision, reply: Reply<ApprovalAnswer> | null): Partial<Booking> {
  const isConfirm = decision === 'confirm'
  if (!reply) return { approval: isConfirm ? unconfirmed(approval) : approval, error: COPY.unverified }

  const { isAccepted, errorStatus, body } = reply
  if (!isAccepted) {
    const shown = body.approval ?? approval
    const mayHaveRun = isConfirm && errorStatus !== null && (errorStatus === 408 || errorStatus >= 500)
    if (mayHaveRun) return { approval: unconfirmed(shown), error: body.message || COPY.refused }
    if (!isConfirm && shown.status === 'rejected') return initialBooking(shown)
    // An approval that was confirmed in another view comes back with its operation, which is then followed.
    return { ...initialBooking(shown), error: body.message || COPY.refused }
  }
  if (!isConfirm) return { approval: { ...approval, status: 'rejected' } }
  if (!body.operationId) return { approval: unconfirmed(approval), error: COPY.unverified }
  return initialBooking({ ...approval, status: 'queued', operationId: body.operationId })
}

export function createBookingStore(given: Approval, server: CardServer) {
  const { store, update, run } = createCardStore(given, initialBooking)

  async function decide(decision: Decision) {
    const { approval } = store.getState()
    if (approval.status !== 'pending' || approval.preview.channel || !CALENDAR_ACTIONS.has(approval.action)) return
    await run(async () => {
      const reply = await postDecision(server, decision, approval)
      // A history that was read before the decision may still bring the approval as pending.
      const shown = store.getState().approval
      if (shown.approvalId !== approval.approvalId || shown.status !== 'pending') return
      update(afterDecision(approval, decision, reply))
    })
  }

  async function undo() {
    const { operationId } = store.getState().approval
    if (!operationId || !canUndo(store.getState())) return
    await run(async isStale => {
      const body = { operation: 'undo' }
      const reply = await server.request(CARD_ROUTES.operationStatus(operationId), approvalAnswerSchema, { body })
      if (isStale()) return
      const undoId = reply?.isAccepted && reply.body.operationId
      update(undoId ? followUndo(store.getState(), undoId) : { error: reply?.body.message || COPY.undoFailed })
    })
  }

  /** Polls the operation until it ends, or until an undo takes its place. */
  async function follow(signal: AbortSignal) {
    const { operationId } = store.getState()
    if (!operationId) return
    const gaveUp = await pollUntil(server.time, signal, async () => {
      const reply = await server.request(CARD_ROUTES.operationStatus(operationId), operationStatusSchema, { signal })
      if (signal.aborted || !reply?.isAccepted) return false
      const next = withStatus(store.getState(), reply.body)
      update(next)
      return !next.isFollowing || next.operationId !== operationId
    })
    if (gaveUp) update({ isFollowing: false, error: COPY.stalled })
  }

  function receive(part: Approval) {
    const { receipt, operationId } = store.getState()
    store.receive(part)
    // The receipt stays on screen while the operation is read again.
    if (receipt && operationId === store.getState().operationId) update({ receipt })
  }

  return { ...store, receive, decide, undo, follow, checkAgain: () => update({ isFollowing: true, error: null }) }
}
