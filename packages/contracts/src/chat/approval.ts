import { z } from 'zod'
import { uuid } from '../fields.ts'
import { entityRefSchema, mutationReceiptSchema, someText } from './mutation-receipt.ts'
import { attachmentSummariesSchema, entityRefsSchema, messageChannelSchema } from './outbound-draft.ts'

/** "needs_device": only a device with the provider's session can finish it. "indeterminate": it won't be retried. */
export type ApprovalStatus = z.infer<typeof approvalStatusSchema>
export const approvalStatusSchema = z.enum([
  'pending',
  'confirming',
  'confirmed',
  'rejected',
  'queued',
  'sending',
  'sent',
  'failed',
  'needs_device',
  'indeterminate',
])

/** An action that waits for the user's decision. */
export type Approval = z.infer<typeof approvalSchema>
export const approvalSchema = z.looseObject({
  version: z.literal(1),
  kind: z.literal('approval'),
  approvalId: uuid,
  /** A key of the action catalogue. */
  action: someText,
  title: someText,
  primaryVerb: someText,
  subject: entityRefSchema,
  draftRef: z.looseObject({ draftId: uuid, revision: z.int().min(0) }).exactOptional(),
  scheduledEmailId: uuid.exactOptional(),
  operationKind: z.literal('calendar').exactOptional(),
  operationId: uuid.exactOptional(),
  preview: z.looseObject({
    /** Present when a message is sent. */
    channel: messageChannelSchema.exactOptional(),
    from: z.string().exactOptional(),
    to: entityRefsSchema,
    cc: entityRefsSchema.exactOptional(),
    bcc: entityRefsSchema.exactOptional(),
    subject: z.string().exactOptional(),
    body: z.string().exactOptional(),
    bodyHtml: z.string().exactOptional(),
    attachments: attachmentSummariesSchema.exactOptional(),
    scheduledFor: z.string().exactOptional(),
    fields: z.array(z.looseObject({ label: z.string(), value: z.string() })).exactOptional(),
  }),
  status: approvalStatusSchema,
})

/** The body of `POST /api/chat/actions`. "resolve" reports what became of a send that the client performed. */
export type ApprovalDecision = z.infer<typeof approvalDecisionSchema>
export const approvalDecisionSchema = z.discriminatedUnion('operation', [
  z.object({ operation: z.enum(['confirm', 'reject']), approvalId: uuid }),
  z.object({
    operation: z.literal('resolve'),
    approvalId: uuid,
    outcome: z.enum(['sent', 'failed', 'unknown']),
    messageUrn: z.string().optional(),
  }),
])

/** Its response, whatever the HTTP status. */
export type ApprovalAnswer = z.infer<typeof approvalAnswerSchema>
export const approvalAnswerSchema = z.object({
  ok: z.boolean().optional(),
  message: z.string().optional(),
  /** Takes the place of the approval that was decided. */
  approval: approvalSchema.optional(),
  receipt: mutationReceiptSchema.optional(),
  status: approvalStatusSchema.optional(),
  /** "rejected" when the server declined a confirmed action. */
  resolved: z.string().optional(),
  /** On a refusal: nothing can have been sent. */
  retrySafe: z.boolean().optional(),
  scheduledEmailId: uuid.optional(),
  operationId: uuid.optional(),
  clientExecute: z.object({ action: z.string(), params: z.record(z.string(), z.unknown()) }).optional(),
})

/** Response of `GET /api/chat/actions/send-status/:id`. DELETE there cancels the send. */
export type SendStatus = z.infer<typeof sendStatusSchema>
export const sendStatusSchema = z.object({
  status: approvalStatusSchema.or(z.literal('cancelled')),
  failureReason: z.string().nullish(),
})
