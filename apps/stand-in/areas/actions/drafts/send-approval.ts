/*
 * Turns a draft into an approval that the user can decide on. `proposeSend` records the effect,
 * which names the draft by its id, together with a preview of the content as it stands now.
 */
import type { Approval } from '@zenqo/contracts/chat/approval.ts'
import type { AreaContext } from '../../area.ts'
import { type Effect, propose } from '../approval-records.ts'
import type { Draft } from './drafts.ts'

/** Exactly what would be sent. */
export function previewOf({ part, source }: Draft): Approval['preview'] {
  const { channel, recipients, from, subject, body, attachments, scheduledFor } = part
  return {
    channel,
    ...recipients,
    body,
    ...(from !== undefined && { from }),
    ...(subject !== undefined && { subject }),
    ...(source.channel === 'email' && source.bodyHtml && { bodyHtml: source.bodyHtml }),
    ...(attachments && { attachments }),
    ...(scheduledFor && { scheduledFor }),
  }
}

/**
 * `draftRef` pins the revision that the preview was made from. Without a subject, the label names
 * the first recipient, such as "Message to Ann", or "nobody" if there is none.
 */
export function proposeSend(server: AreaContext, draft: Draft): Approval {
  const { draftId, revision, channel, recipients, subject } = draft.part
  const isMail = channel === 'email'
  const effect: Effect = { kind: 'send', draftId }
  return propose(server, effect, {
    action: isMail ? 'send_email' : 'send_dm',
    title: isMail ? 'Send email' : 'Send LinkedIn message',
    subject: { type: 'draft', id: draftId, label: subject || `Message to ${recipients.to[0]?.label ?? 'nobody'}` },
    draftRef: { draftId, revision },
    preview: previewOf(draft),
  })
}
