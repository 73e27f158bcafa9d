/*
 * Builds the output schemas for changes, drafts, approvals, sends and discovery runs from the
 * shared blocks. Where a record's members depend on its state, the schema is a `oneOf` with one
 * object form per state, told apart by the `state` constant. The revision and approval receipt
 * schemas are exported because the send tools take those values back as input.
 */
import { choice, constant, integer, list, object, oneOf, reference, text, timestamp, type Members } from './blocks.ts'
import { MCP_EVIDENCE_FACT_SCHEMA } from './evidence.ts'

type Channel = 'email' | 'linkedin'

/**
 * Revisions start at 1 and end at 2147483647, the largest signed 32-bit integer.
 */
export const revisionSchema = integer(1, 2 ** 31 - 1)
export const approvalReceiptSchema = text(256)
const preview = text(12_000)

export const mutationReceiptSchema = object({
  mutationReceipt: reference,
  entityRef: reference,
  status: choice('created', 'updated', 'unchanged'),
  recordedAt: timestamp,
})

export const debriefProposalSchema = object({
  mutationReceipt: reference,
  proposalRef: reference,
  proposedPeople: list(text(240), 25),
  proposedNotes: list(text(2000), 50),
  proposedFollowUps: list(text(1000), 25),
  status: constant('review_required'),
  recordedAt: timestamp,
})

/**
 * The channel is fixed when the schema is built, so the email schema does not describe a LinkedIn
 * draft. Only the email form has `scheduledFor`, as an optional member.
 */
export const draftReceiptSchema = (channel: Channel) =>
  object(
    {
      draftRef: reference,
      revision: revisionSchema,
      channel: constant(channel),
      preview,
      status: constant('draft'),
      recordedAt: timestamp,
    },
    channel === 'email' ? { scheduledFor: timestamp } : {},
  )

/**
 * Seven states give seven forms. Spreading `false` adds nothing, so only the `approved` form has
 * `approvalReceipt`.
 */
export const approvalStatusSchema = oneOf(
  ...['pending', 'approved', 'denied', 'revoked', 'expired', 'consuming', 'consumed'].map(state =>
    object({
      approvalRef: reference,
      state: constant(state),
      channel: choice('email', 'linkedin'),
      expiresAt: timestamp,
      preview,
      ...(state === 'approved' && { approvalReceipt: approvalReceiptSchema }),
    }),
  ),
)

/**
 * A state without an entry here spreads `undefined` in `sendReceipt`, which adds no members.
 */
const SEND_STATE_MEMBERS: Record<string, Members> = {
  scheduled: { scheduledFor: timestamp },
  failed: { failureCode: choice('invalid_recipient', 'policy_refused', 'provider_rejected', 'provider_unavailable') },
}
const STARTED_OR_OVER = ['provider_started', 'sent', 'cancelled', 'failed', 'outcome_unknown']

/**
 * The list that a state is in decides both cancel constants: for email, `queued` gives `true` with
 * `queue_claim`, and `sent` gives `false` with `not_cancellable`. Keep the lists disjoint: a state
 * in both would yield two equal forms, and `oneOf` accepts a value only if exactly one form
 * matches.
 */
function sendReceipt(channel: Channel, until: string, cancellable: string[], committed: string[]) {
  const form = (state: string) =>
    object({
      sendRef: reference,
      channel: constant(channel),
      state: constant(state),
      cancellable: constant(cancellable.includes(state)),
      cancellableUntil: constant(cancellable.includes(state) ? until : 'not_cancellable'),
      recordedAt: timestamp,
      ...SEND_STATE_MEMBERS[state],
    })
  return oneOf(...[...cancellable, ...committed].map(form))
}

export const emailSendReceiptSchema = sendReceipt(
  'email',
  'queue_claim',
  ['queued', 'scheduled'],
  ['queue_claimed', ...STARTED_OR_OVER],
)
/**
 * A claimed LinkedIn send can still be cancelled, whereas `queue_claimed` already ends that for
 * email.
 */
export const linkedinSendReceiptSchema = sendReceipt(
  'linkedin',
  'provider_started',
  ['queued', 'claimed'],
  STARTED_OR_OVER,
)

/**
 * One flat form serves every state, so the schema does not tie `finishedAt` or `resultSummary` to
 * a finished run.
 */
export const discoveryRunSchema = object(
  {
    invocationRef: reference,
    runRef: reference,
    state: choice('queued', 'claimed', 'provider_started', 'completed', 'cancelled', 'failed', 'outcome_unknown'),
    facts: list(MCP_EVIDENCE_FACT_SCHEMA, 100),
    createdAt: timestamp,
  },
  { resultSummary: text(4000), finishedAt: timestamp },
)
