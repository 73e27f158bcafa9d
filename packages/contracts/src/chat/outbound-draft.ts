import { z } from 'zod'
import { timestamp, uuid } from '../fields.ts'
import { entityRefSchema } from './mutation-receipt.ts'

export const messageChannelSchema = z.enum(['email', 'linkedin_dm'])
export const entityRefsSchema = z.array(entityRefSchema)
export const attachmentSummariesSchema = z.array(z.looseObject({ filename: z.string(), size: z.int().min(0) }))

/** A message that the assistant has prepared. It can be edited only in status "draft". */
export type OutboundDraft = z.infer<typeof outboundDraftSchema>
export const outboundDraftSchema = z.looseObject({
  version: z.literal(1),
  kind: z.literal('outbound_draft'),
  draftId: uuid,
  /** Grows with every saved edit. */
  revision: z.int().min(0),
  channel: messageChannelSchema,
  mode: z.enum(['new', 'reply']),
  recipients: z.looseObject({ to: entityRefsSchema, cc: entityRefsSchema, bcc: entityRefsSchema }),
  /** The contacts behind recipients of type "email": a contact's `secondary` is the recipient's `id`. */
  recipientContacts: entityRefsSchema.max(20).exactOptional(),
  from: z.string().exactOptional(),
  subject: z.string().exactOptional(),
  body: z.string(),
  attachments: attachmentSummariesSchema.exactOptional(),
  scheduledFor: z.string().exactOptional(),
  status: z.enum(['draft', 'approval_pending', 'queued', 'sending', 'sent', 'failed', 'needs_device', 'indeterminate']),
  capabilities: z.array(z.enum(['edit_inline', 'open_composer', 'copy', 'propose_send', 'cancel_scheduled_send'])),
})

const recipients = z.array(z.object({ email: z.string(), name: z.string().nullish() }))

/** The fields of a draft that a compose window saves. All but `body` are for mail alone. */
export type DraftEdits = z.infer<typeof draftEditsSchema>
const draftEditsSchema = z.object({
  body: z.string().optional(),
  bodyHtml: z.string().nullish(),
  subject: z.string().optional(),
  /** Null clears it. */
  scheduledFor: timestamp.nullish(),
  connectionId: uuid.optional(),
  to: recipients.optional(),
  cc: recipients.optional(),
  bcc: recipients.optional(),
})

/** The body of `PATCH /api/chat/drafts/:id`, which returns `{ draft }`. */
export const draftEditRequestSchema = draftEditsSchema.extend({
  expectedRevision: z.int().min(0),
  askId: uuid.optional(),
})

/** The body of `POST /api/chat/drafts/:id/propose-send`, which returns `{ approval }`. */
export const proposeSendRequestSchema = z.object({
  expectedRevision: z.int().min(0),
  scheduledFor: timestamp.nullish(),
})
