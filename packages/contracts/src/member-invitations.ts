/*
 * Defines the records for inviting people: the invitation, the snapshot that lists them, and the
 * requests to send and revoke with the answer to a send. Requests are strict and refuse unknown
 * keys; the other objects drop such keys without failing.
 */
import { z } from 'zod'
import { emailAddress, uuid } from './fields.ts'

/** How many people each member can invite. */
export const MEMBER_INVITATION_SLOTS = 2

export const memberInvitationStateSchema = z.enum(['sending', 'uncertain', 'sent', 'joined'])

/**
 * A nullable field must still be present: `joinedAt: null` parses, and a missing `joinedAt` does
 * not.
 */
export const memberInvitationSchema = z.object({
  id: z.string(),
  state: memberInvitationStateSchema,
  email: z.string().nullable(),
  name: z.string().nullable(),
  invitedAt: z.string().nullable(),
  joinedAt: z.string().nullable(),
  canRetry: z.boolean(),
  /** Sending it again under this id creates no second invitation. */
  requestId: z.string(),
})
export type MemberInvitation = z.infer<typeof memberInvitationSchema>

export const memberInvitationSnapshotSchema = z.object({
  capacity: z.int(),
  remaining: z.int(),
  invitations: z.array(memberInvitationSchema),
  link: z.string(),
})
export type MemberInvitationSnapshot = z.infer<typeof memberInvitationSnapshotSchema>

/**
 * The pipe checks the length of what `emailAddress` returns, so the limit of 254 applies after its
 * parsing.
 */
export const memberInvitationSendSchema = z.strictObject({
  requestId: uuid,
  email: emailAddress.pipe(z.string().max(254)),
})
export const memberInvitationSentSchema = z.object({ invitationId: z.string(), accepted: z.boolean() })
export const memberInvitationRevokeSchema = z.strictObject({ invitationId: uuid })
