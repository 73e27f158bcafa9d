import {
  approvalAnswerSchema,
  sendStatusSchema,
  type Approval,
  type ApprovalAnswer,
  type ApprovalStatus,
} from '@zenqo/contracts/chat/approval.ts'
import { outboundDraftSchema } from '@zenqo/contracts/chat/outbound-draft.ts'
import { z } from 'zod'
import type { OpenComposer } from '../../message/callbacks.ts'
import { CARD_ROUTES, messageOr, pollUntil, UNREACHABLE_COPY, type CardServer, type Reply } from '../card-server.ts'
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
  /** A hand-off declines first. If it then fails, the card is still pending, but a second decline would be refused. */
  let declinedId: string | null = null
  /** The approval whose decline got no response, and may have been applied all the same. */
  let unansweredId: string | null = null

  /** The server refuses to repeat a decline. After a lost response, that refusal shows that the first one worked. */
  async function postDecline(approval: Approval): Promise<Reply<ApprovalAnswer> | null> {
    const reply = await postDecision(server, 'reject', approval)
    if (!reply) unansweredId = approval.approvalId
    const reported = reply?.body.approval
    const wasApplied = reported?.approvalId === unansweredId && reported.status === 'rejected'
    return reply && { ...reply, isAccepted: reply.isAccepted || wasApplied }
  }

  function settleCancellation(reply: Reply<ApprovalAnswer> | null, refusedCopy: string) {
    if (reply?.isAccepted) setStatus('rejected')
    else update({ error: reply ? reply.body.message || refusedCopy : UNREACHABLE_COPY })
  }

  async function decline() {
    const approval = current()
    if (approval.status !== 'pending') return
    await run(async () => {
      if (declinedId === approval.approvalId) setStatus('rejected')
      else settleCancellation(await postDecline(approval), COPY.declineRefused)
    })
  }

  /** Withdraws the approval, so that the message can't be sent from both places. */
  async function withdraw(approval: Approval) {
    if (declinedId === approval.approvalId) return
    const reply = await postDecline(approval)
    if (!reply?.isAccepted) throw new Error(reply ? COPY.approvalChanged : UNREACHABLE_COPY)
    declinedId = approval.approvalId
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
      try {
        await withdraw(approval)
        await open(await fetchDraft(draftRef, preview.scheduledFor ?? null))
        setStatus('rejected')
      } catch (error) {
        update({ error: messageOr(error, COPY.openFailed) })
      }
    })
  }

  async function cancelScheduled() {
    const id = current().scheduledEmailId
    if (!id) return
    await run(async () => {
      const reply = await server.request(CARD_ROUTES.sendStatus(id), approvalAnswerSchema, { method: 'DELETE' })
      settleCancellation(reply, COPY.cancelRefused)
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
