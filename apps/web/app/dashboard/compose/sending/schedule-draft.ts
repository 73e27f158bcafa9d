/*
 * Turns a saved email draft into a prepared, timed send. The draft is opened as a handoff, the
 * time is set on that, and the release is prepared from the timed handoff, so the order is fixed.
 * A failure in the first two steps ends the chain with a message that `refused` marks as safe to
 * retry.
 */
import { chatComposerHandoffSchema, type ComposerHandoff } from '@zenqo/contracts/chat/composer-handoff.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { isOwnedBy, prepareChatComposer } from './chat-composer.ts'
import { chatDraftPath } from '../server/paths.ts'
import { requestReply, textField } from '../server/reply.ts'
import { type PreparedSend, prepareRelease } from './release-draft.ts'
import { refused, type SendFailure, SERVER_UNREACHABLE } from './send-result.ts'

const COPY = {
  notOpened: 'Could not schedule this draft. Your draft is still here.',
  otherDraft: 'The draft or account changed. Your draft is still here.',
  otherTime: 'The draft changed while it was being scheduled. Try again.',
}

/** Opens a mailbox draft on the server, where it starts as revision 1. Returns a message when that fails. */
async function openSavedDraft(draftId: string, owner: AccountScope): Promise<ComposerHandoff | string> {
  const { ok, body } = await requestReply(`${chatDraftPath(draftId)}/composer`, { body: { expectedRevision: 1 } })
  // `safeParse` gives undefined for a body that does not fit, so a malformed reply is refused
  // below like an error status.
  const handoff = chatComposerHandoffSchema.safeParse(body['handoff']).data
  if (!ok || !handoff) return textField(body, 'message') ?? COPY.notOpened
  const { draft } = handoff
  return isOwnedBy(handoff, owner) && draft.draftId === draftId && draft.channel === 'email' ? handoff : COPY.otherDraft
}

/** Prepares the server to send a saved draft later. Never throws. */
export async function prepareSchedule({
  draftId,
  scheduledFor,
  ...owner
}: AccountScope & { draftId: string; scheduledFor: string }): Promise<PreparedSend | SendFailure> {
  // A string stands for failure, so a request without a response becomes one too.
  const opened = await openSavedDraft(draftId, owner).catch(() => SERVER_UNREACHABLE)
  if (typeof opened === 'string') return refused(opened)
  const timed = await prepareChatComposer({ ...owner, draft: opened.draft, scheduledFor })
  if (!timed.ok) return refused(timed.message)
  // Compares instants: 10:00Z equals 11:00+01:00. A missing time parses to NaN, which equals
  // nothing, and is refused.
  if (Date.parse(timed.handoff.draft.scheduledFor ?? '') !== Date.parse(scheduledFor)) return refused(COPY.otherTime)
  return prepareRelease(timed.handoff)
}
