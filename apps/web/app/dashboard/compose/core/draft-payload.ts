import type { DraftEdits } from '@zenqo/contracts/chat/outbound-draft.ts'
import type { ComposeInitial, RecipientChip } from './compose-initial.ts'
import { isStorable } from '../recipients/addresses.ts'
import { attachmentRefs } from './attachments.ts'
import { composeBody, type DraftValues } from './draft-values.ts'

/** A chip that can't be stored is left out, so that it doesn't keep the text from being saved. */
const storable = (chips: readonly RecipientChip[]) =>
  chips.filter(isStorable).map(chip => ({ ...chip, email: chip.email.trim() }))

/** The fields that saving and sending a mailbox draft have in common. */
export function mailFields(values: DraftValues, { threadId, inReplyTo, references }: ComposeInitial) {
  const { text, html } = composeBody(values)
  const attachments = attachmentRefs(values.attachments)
  return {
    connectionId: values.accountId ?? '',
    to: storable(values.to),
    cc: storable(values.cc),
    bcc: storable(values.bcc),
    subject: values.subject,
    bodyText: text,
    bodyHtml: html,
    ...(threadId && { threadId }),
    ...(inReplyTo && { inReplyTo }),
    ...(references && { references }),
    ...(attachments.length > 0 && { attachments }),
  }
}

export function chatDraftEdits(values: DraftValues): DraftEdits {
  const { text, html } = composeBody(values)
  if (values.channel === 'linkedin') return { body: text }
  return {
    body: text,
    bodyHtml: html,
    scheduledFor: values.scheduledFor || null,
    ...(values.accountId && { connectionId: values.accountId }),
    to: storable(values.to),
    cc: storable(values.cc),
    bcc: storable(values.bcc),
    subject: values.subject,
  }
}
