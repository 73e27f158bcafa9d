import {
  approvalAnswerSchema,
  sendStatusSchema,
  type Approval,
  type ApprovalStatus,
} from '@zenqo/contracts/chat/approval.ts'
import { outboundDraftSchema } from '@zenqo/contracts/chat/outbound-draft.ts'
import { z } from 'zod'
import { keepTypeAhead, stopTypeAhead } from '../../../compose/type-ahead.ts'
import type { OpenComposer } from '../../message/callbacks.ts'
import { CARD_ROUTES, messageOr, pollUntil, UNREACHABLE_COPY, type CardServer } from '../card-server.ts'
import { createCardStore } from '../card-store.ts'
import { isUnderway, postDecision } from './approval-rules.ts'

const COPY = {
  declineRefused: 'Could not cancel this approval.',
  approvalChanged: 'This approval changed. Your draft is still here.',
  draftChanged: 'The draft changed. Reopen it before sending.',
  openFailed: 'Could not open this draft.',
  deliveryFailed: 'Email delivery failed.',
  cancelRefused: 'Could not cancel this scheduled send.',
}

const handoffAnswerSchema = z.object({ handoff: z.object({ draft: outboundDraftSchema }).optional().catch(undefined) })

export function createSendApprovalStore(given: Approval, server: CardServer) {
  const { store, update, run } = createCardStore(given, approval => ({ approval }))
  const current = () => store.getState().approval
  const setStatus = (status: ApprovalStatus) => update({ approval: { ...current(), status } })
  /**
   * The approval that was declined to open its draft in the composer. If the draft then fails to open, the card stays
   * pending, but the server would refuse a second decline.
   */
  let declinedId: string | null = null
  /** The approval whose decline got no response, and may have been applied all the same. */
  let unansweredId: string | null = null

  /** Returns whether the approval is declined. If not, the card shows why, or what was decided on another device. */
  async function withdraw(approval: Approval, describeRefusal: (message?: string) => string): Promise<boolean> {
    const { approvalId } = approval
    if (declinedId === approvalId) return true
    const reply = await postDecision(server, 'reject', approval)
    const reported = reply?.body.approval
    // The server refuses to repeat a decline. After a lost response, that refusal shows that the first one worked.
    const wasApplied = reported?.approvalId === unansweredId && reported.status === 'rejected'
    if (reply?.isAccepted || wasApplied) {
      declinedId = approvalId
      return true
    }
    if (!reply) {
      unansweredId = approvalId
      update({ error: UNREACHABLE_COPY })
    } else if (reported && reported.status !== 'pending') update({ approval: reported })
    else update({ error: describeRefusal(reply.body.message) })
    return false
  }

  async function decline() {
    const approval = current()
    if (approval.status !== 'pending') return
    await run(async () => {
      const isDeclined = await withdraw(approval, message => message || COPY.declineRefused)
      if (isDeclined) setStatus('rejected')
    })
  }

  async function fetchDraft({ draftId, revision }: NonNullable<Approval['draftRef']>, scheduledFor: string | null) {
    const body = { expectedRevision: revision, scheduledFor }
    const reply = await server.request(CARD_ROUTES.composer(draftId), handoffAnswerSchema, { body })
    if (!reply) throw new Error(UNREACHABLE_COPY)
    const draft = reply.isAccepted ? reply.body.handoff?.draft : undefined
    if (draft?.draftId !== draftId || draft.revision !== revision) throw new Error(COPY.draftChanged)
    return draft
  }

  async function openInComposer(open: OpenComposer) {
    const approval = current()
    const { draftRef, preview, status } = approval
    if (!draftRef || status !== 'pending') return
    await run(async () => {
      keepTypeAhead()
      try {
        // Declined first, so that the message can't be sent from both places.
        const isDeclined = await withdraw(approval, () => COPY.approvalChanged)
        if (!isDeclined) return stopTypeAhead()
        await open(await fetchDraft(draftRef, preview.scheduledFor ?? null))
        setStatus('rejected')
      } catch (error) {
        stopTypeAhead()
        update({ error: messageOr(error, COPY.openFailed) })
      }
    })
  }

  async function cancelScheduled() {
    const id = current().scheduledEmailId
    if (!id) return
    await run(async () => {
      const reply = await server.request(CARD_ROUTES.sendStatus(id), approvalAnswerSchema, { method: 'DELETE' })
      if (reply?.isAccepted) setStatus('rejected')
      else update({ error: reply ? reply.body.message || COPY.cancelRefused : UNREACHABLE_COPY })
    })
  }

  /** Polls the delivery until its status changes. */
  async function follow(signal: AbortSignal) {
    const { scheduledEmailId, status } = current()
    if (!scheduledEmailId || !isUnderway(status)) return
    await pollUntil(server.time, signal, async () => {
      const reply = await server.request(CARD_ROUTES.sendStatus(scheduledEmailId), sendStatusSchema, { signal })
      if (signal.aborted || !reply?.isAccepted || reply.body.status === status) return false
      const { status: next, failureReason } = reply.body
      setStatus(next === 'cancelled' ? 'rejected' : next)
      if (next === 'failed') update({ error: failureReason || COPY.deliveryFailed })
      return true
    })
  }

  return { ...store, decline, openInComposer, cancelScheduled, follow }
}
