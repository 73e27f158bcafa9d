import { errorMessage } from '@zenqo/contracts/error-message.ts'
import type { Stop } from '@zenqo/contracts/time.ts'
import { isDraftSent } from '../../mailbox/read-draft.ts'
import { settleDraftSaves } from '../../mailbox/settle-draft-saves.ts'
import { linkedInFailure, sendLinkedInDmViaExtension } from '../sending/linkedin-send.ts'
import { postMail } from '../sending/post-mail.ts'
import { releaseComposerDraft } from '../sending/release-draft.ts'
import { scheduleSavedDraft } from '../sending/schedule-draft.ts'
import { refused, type SendResult } from '../sending/send-result.ts'
import { type ComposeIssue, type ComposerContext, ISSUES } from './composer-context.ts'
import { mailFields } from './draft-payload.ts'
import type { DraftSaves } from './draft-saves.ts'
import { hasBadAddress, validateDraft } from './draft-values.ts'
import { noteSend } from './send-notes.ts'

const SEND_FAILED = 'Send failed'

/** The steps of a send: `prepareSend` before the undo window, then `dispatchSend` or `cancelSend`. */
export function createDraftSend(context: ComposerContext, saves: DraftSaves) {
  const { draftId, initial, time, state, update, environment } = context

  let forgetSend: Stop | undefined

  function refuse(issue: ComposeIssue): false {
    update({ issue })
    return false
  }

  /** A send that leaves with the page names only the draft, so the server must hold every edit first. */
  async function settle(): Promise<boolean> {
    const { db, scope } = environment()
    const isSaved = await saves.drain()
    if (!db || !scope) return refuse(ISSUES.noStorage)
    if (!isSaved) return false
    const settlement = await settleDraftSaves(db, scope.workspaceId, draftId, undefined, time)
    if (context.ownership() === 'lost') return false
    if (settlement !== 'settled') return refuse(ISSUES[settlement])
    // The server sends an id once, and would report this text as sent too.
    if (!(await isDraftSent(db, scope, draftId))) return true
    update({ stage: 'sent-elsewhere' })
    return refuse(ISSUES.sentElsewhere)
  }

  async function check(): Promise<boolean> {
    await context.attachments.settled()
    // A save that fails replaces the issue, so it must end before one is reported.
    await saves.drain()
    const { handoff, values } = state()
    // The server checks its own drafts, but never sees a chip that can't be stored.
    const problem = handoff && !hasBadAddress(values) ? null : validateDraft(values, initial)
    if (problem) return refuse({ kind: 'send', message: problem })
    if (!handoff) return values.channel === 'linkedin' || settle()
    saves.enqueue(values)
    return saves.drain()
  }

  async function prepareSend(): Promise<boolean> {
    const { stage, blockedMessage, handoff, values, saved, savedAt } = state()
    const { scope } = environment()
    if (stage !== 'editing' || blockedMessage) return false
    const isUnknownToServer = savedAt === null && !initial.draftId
    if (!handoff) saves.save({ force: isUnknownToServer || values.accountId !== saved.accountId })
    saves.cancelAutosave()
    update({ stage: 'sending', issue: null })
    // The page can be left while the draft is still being saved.
    if (scope && values.channel === 'email') forgetSend = noteSend(scope, draftId, values.scheduledFor !== '')
    const isReady = await check().catch(error => refuse({ kind: 'send', message: errorMessage(error) || SEND_FAILED }))
    if (!isReady) cancelSend()
    return isReady
  }

  async function sendOnLinkedIn(): Promise<SendResult> {
    const { linkedInRecipient, to, body } = state().values
    const recipient = linkedInRecipient
      ? { recipientContactId: linkedInRecipient.contactId }
      : { recipientEmail: to[0]?.email ?? '' }
    const result = await sendLinkedInDmViaExtension({ ...recipient, body: body.text.trim() })
    if (result.ok) {
      void environment().deleteDraft(draftId)
      return { ok: true }
    }
    return refused(linkedInFailure(result.errorCode))
  }

  async function deliver(leaving: boolean): Promise<SendResult> {
    const { handoff, values } = state()
    const { scope } = environment()
    if (handoff) return releaseComposerDraft(handoff)
    if (values.channel === 'linkedin') return sendOnLinkedIn()
    if (values.scheduledFor) {
      if (!scope) return refused(ISSUES.noStorage.message)
      const { userId, workspaceId } = scope
      return scheduleSavedDraft({ draftId, scheduledFor: values.scheduledFor, userId, workspaceId })
    }
    if (leaving) return postMail('mail.sendDraft', { draftId })
    return postMail('mail.send', { draftId, ...mailFields(values, initial) })
  }

  async function dispatchSend({ leaving = false } = {}): Promise<boolean> {
    if (state().stage !== 'sending') return false
    const result = await deliver(leaving).catch(error => refused(errorMessage(error) || SEND_FAILED))
    if (!result.ok) {
      const { message, retrySafe } = result
      const blockedMessage = retrySafe ? null : message
      update({ issue: { kind: 'send', message }, blockedMessage, hasTriedSending: true })
      // Nobody sees the reason on a page that is being left: the next one reports the mail.
      if (leaving) forgetSend = undefined
      cancelSend()
      return false
    }
    forgetSend?.()
    update({ stage: 'finished' })
    environment().onSent?.()
    environment().onClose()
    return true
  }

  function cancelSend(): void {
    forgetSend?.()
    forgetSend = undefined
    if (state().stage !== 'sending') return
    update({ stage: 'editing' })
    saves.schedule()
  }

  /** Without an undo window. */
  const send = async () => (await prepareSend()) && dispatchSend()

  return { prepareSend, dispatchSend, cancelSend, send }
}
