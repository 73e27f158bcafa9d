/*
 * Checks batches of message events with the counts that answer them, and the request and answer
 * that settle whom a message goes to. URNs are mostly checked by prefix alone; the sender's must
 * also match to its end.
 */
import { z } from 'zod'
import { boundedText, timestamp, uuid } from '../fields.ts'

// LinkedIn messages that a device reports, and the recipient of one that it is to send.

const PROFILE_URN_PREFIX = 'urn:li:fsd_profile:'
const count = z.int().min(0)

export const DmEventInput = z.object({
  messageUrn: z.string().startsWith('urn:li:msg_message:', 'messageUrn must start with urn:li:msg_message:'),
  otherPartyFsdUrn: z.string().startsWith(PROFILE_URN_PREFIX, 'otherPartyFsdUrn must start with urn:li:fsd_profile:'),
  direction: z.enum(['inbound', 'outbound']),
  occurredAt: timestamp,
  conversationUrn: z.string().optional(),
})
/**
 * A batch holds 1 to 50 events, and one malformed event fails the whole batch.
 */
export const DmEventsRequest = z.object({ events: z.array(DmEventInput).min(1).max(50) })
export const DmEventsResponse = z.object({
  accepted: count,
  emitted: count,
  skipped: count,
  dropped: count,
  bootstrap: z.boolean().optional(),
})

/**
 * Passes when one of the two is undefined and the other is not. With both or neither, the two
 * comparisons are equal and the request is refused.
 */
export const DmTargetRequest = z
  .object({ approvedJobId: uuid.optional(), email: z.email().max(320).optional(), contactId: uuid.optional() })
  .refine(
    ({ email, contactId }) => (email === undefined) !== (contactId === undefined),
    'Provide exactly one of `email` or `contactId`.',
  )
export const DmTargetResponse = z.object({
  /** The member who must be signed in to send. */
  expectedSenderUrn: z
    .string()
    .regex(/^urn:li:fsd_profile:[A-Za-z0-9_-]+$/)
    .optional(),
  body: boundedText(0, 8000).optional(),
  contactId: uuid.nullable(),
  /** The recipient. */
  fsdUrn: z.string().startsWith(PROFILE_URN_PREFIX).nullable(),
})
