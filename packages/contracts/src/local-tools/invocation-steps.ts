/*
 * Defines the routes and records that take one invocation through its steps. Commit trades the
 * ticket for a request binding and the envelope to run. Start sends that binding back and learns
 * whether the read may go ahead. Complete repeats the binding beside the receipt, while cancel
 * sends a failure record instead. Step answers share one base, which reports the mission's
 * version.
 */
import { z } from 'zod'
import { sha256Digest, trimmedText, uuid } from '../fields.ts'
import { linkedinAtomicReadBoundTerminalReceiptSchema } from '../linkedin/atomic-read/receipts.ts'
import { linkedinAtomicReadEnvelopeSchema } from '../linkedin/atomic-read/requests.ts'
import { capabilityTicket } from './attestation.ts'
import { boundInvocationSchema, localToolHostFailureSchema, missionVersion, protocolVersion } from './records.ts'

// What the host and the server exchange for one invocation: commit, start, then complete or cancel.

export const LOCAL_TOOL_ROUTES = {
  session: '/api/device/v1/local-tools/session',
  commit: '/api/device/v1/local-tools/commit',
  start: '/api/device/v1/local-tools/start',
  complete: '/api/device/v1/local-tools/complete',
  cancel: '/api/device/v1/local-tools/cancel',
  continue: '/api/extension/v1/chat/local-tools/continue',
} as const

/** The server's opaque binding of an invocation to its fixed request. */
export const requestBinding = sha256Digest

/**
 * Start, complete and cancel all take their end states from here, so a state added to this list
 * becomes valid in the answers of all three.
 */
const terminalState = z.enum(['completed', 'cancelled', 'expired', 'outcome_unknown'])

/** `missionVersion` is the version after the step. */
const stepResponse = z.strictObject({ protocolVersion, missionId: uuid, invocationId: uuid, missionVersion })

export const commitLocalToolRequestSchema = boundInvocationSchema.extend({ ticket: capabilityTicket })
export const commitLocalToolResponseSchema = stepResponse.extend({
  state: z.literal('committed'),
  requestBinding,
  envelope: linkedinAtomicReadEnvelopeSchema,
})

export const startLocalToolRequestSchema = boundInvocationSchema.extend({ requestBinding })
/**
 * The flag must agree with the other two fields. A first "provider_started" has to carry true, a
 * replayed one false, and an end state such as "completed" false, so repeating a start does not
 * authorize a second read.
 */
export const startLocalToolResponseSchema = stepResponse
  .extend({
    state: z.enum(['provider_started', ...terminalState.options]),
    /** The host may read LinkedIn only when this is true. */
    providerReadAuthorized: z.boolean(),
    /** The response repeats that of an earlier start. */
    replayed: z.boolean(),
  })
  .refine(start => start.providerReadAuthorized === (start.state === 'provider_started' && !start.replayed), {
    path: ['providerReadAuthorized'],
    error: 'only a fresh provider_started transition may authorize a provider read',
  })

export const localToolEngineTerminalReceiptSchema = linkedinAtomicReadBoundTerminalReceiptSchema
/**
 * The binding appears twice, beside the receipt and inside it, and both must be equal. A receipt
 * without `requestIdentity` yields undefined there, which equals no digest, so it is refused too.
 */
export const completeLocalToolRequestSchema = boundInvocationSchema
  .extend({ requestBinding, result: localToolEngineTerminalReceiptSchema })
  .refine(request => request.result.requestIdentity?.invocationBinding === request.requestBinding, {
    path: ['result', 'requestIdentity', 'invocationBinding'],
    error: 'terminal receipt invocation binding does not match its request',
  })
export const completeLocalToolResponseSchema = stepResponse.extend({ state: terminalState })

export const cancelLocalToolRequestSchema = localToolHostFailureSchema
/**
 * Cancelling may also be answered with "completed" or another end state, so a caller has to read
 * `state`.
 */
export const cancelLocalToolResponseSchema = completeLocalToolResponseSchema

export const localToolErrorCodeSchema = z.enum([
  'invalid_request',
  'unauthorized',
  'capability_unavailable',
  'binding_mismatch',
  'session_changed',
  'stale_version',
  'invocation_conflict',
  'already_in_flight',
  'expired',
  'outcome_unknown',
])

/**
 * The wait is at most two minutes, and the schema does not tie it to `retryable`.
 */
export const localToolErrorSchema = z.strictObject({
  protocolVersion,
  code: localToolErrorCodeSchema,
  message: trimmedText(1, 500),
  retryable: z.boolean(),
  retryAfterMs: z.int().min(1).max(120_000).optional(),
})
