import { chatComposerHandoffSchema, type ComposerHandoff } from '@zenqo/contracts/chat/composer-handoff.ts'
import type { EntityRef } from '@zenqo/contracts/chat/mutation-receipt.ts'
import { type DraftEdits, type OutboundDraft, outboundDraftSchema } from '@zenqo/contracts/chat/outbound-draft.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { ComposeInitial, RecipientChip } from '../core/compose-initial.ts'
import { chatDraftPath } from '../server/paths.ts'
import { type Reply, requestJsonReply, textField } from '../server/reply.ts'

const MESSAGES = {
  SAVE_FAILED: 'Could not save this draft. Your edits are still here.',
  INVALID_RESPONSE: 'Could not verify the saved draft. Your edits are still here.',
  OPEN_FAILED: 'Could not open this draft. Your edits are still here.',
  SCOPE_CHANGED: 'The draft or account changed. Your edits are still here.',
  CONNECTION_FAILED: 'Could not reach the server. Your edits are still here.',
}

export interface PrepareChatComposerInput extends AccountScope {
  draft: OutboundDraft
  handoff?: ComposerHandoff | undefined
  edits?: DraftEdits | undefined
  /** Texts that the caller has tried to save. A draft with one of them was not changed by anybody else. */
  triedTexts?: ReadonlySet<string | undefined>
  /** Null clears the time. */
  scheduledFor?: string | null | undefined
  signal?: AbortSignal | undefined
}

/** On failure, `draft` is the newest known one: the edits may have been saved before a later step failed. */
export type PrepareChatComposerResult =
  | { ok: true; handoff: ComposerHandoff }
  | { ok: false; code: string; message: string; draft: OutboundDraft; edits: DraftEdits | undefined }

/** Saves edits of one of the assistant's drafts, and gets a hand-off that is checked against it. Never throws. */
export async function prepareChatComposer(input: PrepareChatComposerInput): Promise<PrepareChatComposerResult> {
  const { edits, signal } = input
  const askId = input.handoff?.askId
  const path = chatDraftPath(input.draft.draftId)
  let { draft, scheduledFor } = input
  if (scheduledFor === undefined && edits) scheduledFor = draft.scheduledFor

  /** When the draft was changed elsewhere, the refusal brings its newest version. The next save goes on from that. */
  function takeNewest(body: Reply['body']): boolean {
    const newest = outboundDraftSchema.safeParse(body['draft']).data
    if (newest?.status !== 'draft' || !isSameDraft(newest, draft) || newest.revision <= draft.revision) return false
    draft = newest
    return true
  }

  function fail(code: keyof typeof MESSAGES, body: Reply['body'] = {}): PrepareChatComposerResult {
    takeNewest(body)
    const message = textField(body, 'message') ?? MESSAGES[code]
    return { ok: false, code: textField(body, 'code') ?? code, message, draft, edits }
  }

  try {
    if (edits) {
      const save = () => {
        const body = { ...edits, expectedRevision: draft.revision, askId }
        return requestJsonReply(path, { method: 'PATCH', body, signal })
      }
      let reply = await save()
      // The response to an earlier save was lost, and with it the revision.
      if (!reply.ok && takeNewest(reply.body) && input.triedTexts?.has(draft.body)) reply = await save()
      const saved = outboundDraftSchema.safeParse(reply.body['draft']).data
      if (!reply.ok || !saved) return fail('SAVE_FAILED', reply.body)
      if (!isSameDraft(saved, draft) || saved.revision <= draft.revision) return fail('INVALID_RESPONSE')
      draft = saved
    }

    const body = { expectedRevision: draft.revision, askId, scheduledFor }
    // Without edits, a hand-off that the caller has already is only checked.
    const reply =
      input.handoff && !edits
        ? { ok: true, body: { handoff: input.handoff } }
        : await requestJsonReply(`${path}/composer`, { body, signal })
    const handoff = chatComposerHandoffSchema.safeParse(reply.body.handoff).data
    if (!reply.ok || !handoff) return fail('OPEN_FAILED', reply.body)

    // A card may be older than its draft; a composer must continue from exactly the revision that it shows.
    const { revision } = handoff.draft
    const fitsRevision = edits || input.handoff ? revision === draft.revision : revision >= draft.revision
    const fits = isOwnedBy(handoff, input) && handoff.askId === askId && isSameDraft(handoff.draft, draft)
    return fits && fitsRevision ? { ok: true, handoff } : fail('SCOPE_CHANGED')
  } catch {
    return fail('CONNECTION_FAILED')
  }
}

const isSameDraft = (a: OutboundDraft, b: OutboundDraft) => a.draftId === b.draftId && a.channel === b.channel

export const isOwnedBy = (owned: AccountScope, scope: AccountScope | null) =>
  owned.userId === scope?.userId && owned.workspaceId === scope.workspaceId

const toChip = ({ id, label, secondary }: EntityRef): RecipientChip =>
  secondary ? { email: secondary, name: label } : { email: id }

export function chatComposeInitial(handoff: ComposerHandoff): ComposeInitial {
  const { draft, source } = handoff
  const { to, cc, bcc } = draft.recipients
  const [first] = to
  const common = { mode: 'edit-draft', draftId: draft.draftId, bodyText: draft.body, chatHandoff: handoff } as const
  if (source.channel === 'linkedin_dm') {
    const linkedInRecipient = { contactId: source.contactId, name: first?.label ?? 'LinkedIn contact' }
    return { ...common, channel: 'linkedin', linkedInRecipient }
  }
  const { bodyHtml, threadId, inReplyTo, references } = source
  const only = to.length + cc.length + bcc.length === 1 ? first : undefined
  return {
    ...common,
    channel: 'email',
    accountId: source.connectionId,
    attachments: source.attachments,
    to: to.map(toChip),
    cc: cc.map(toChip),
    bcc: bcc.map(toChip),
    ...(only && { header: { name: only.label, email: toChip(only).email } }),
    ...(draft.subject !== undefined && { subject: draft.subject }),
    ...(bodyHtml !== null && { bodyHtml }),
    ...(threadId !== null && { threadId }),
    ...(inReplyTo !== null && { inReplyTo }),
    ...(references !== null && { references }),
  }
}
