/*
 * Serves the steps by which a device carries out a read for a chat turn that waits. The routes
 * find the invocation in the shared missions, check it against the caller's device and move it
 * from requested through committed and provider_started to completed, or to cancelled. Each
 * transition raises the version, which the device sends back to show that it knows the current
 * state. The receipt or the failure code stays on the invocation until the continue step, which
 * either lets the turn go on or stops it with a reason.
 */
import { randomBytes } from 'node:crypto'
import { setImmediate } from 'node:timers/promises'
import type { ChatTurnStopReason } from '@zenqo/contracts/chat/stop-reasons.ts'
import { hashLinkedInAtomicReadProviderRequest } from '@zenqo/contracts/linkedin/atomic-read/request-hash.ts'
import { hostCapabilitySessionRequestSchema } from '@zenqo/contracts/local-tools/attestation.ts'
import * as steps from '@zenqo/contracts/local-tools/invocation-steps.ts'
import {
  type BoundInvocation,
  continueLocalToolChatSchema,
  LOCAL_TOOL_PROTOCOL_VERSION as protocolVersion,
} from '@zenqo/contracts/local-tools/records.ts'
import type { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import { defineArea } from '../area.ts'
import { runningTurns } from '../chat/turns/runs.ts'
import { type Invocation, openMissions } from './missions.ts'

const { LOCAL_TOOL_ROUTES: ROUTES } = steps
const TICKET_TTL_MS = 300_000
/** A real agent takes a moment to settle; so many claims get 202. */
const EARLY_CLAIMS = 2
const WRONG_ENVELOPE = { operation: 'resolve_location', input: { query: 'Nowhere' } }
const STOP_REASONS: Record<string, ChatTurnStopReason> = {
  no_session: 'linkedin_sign_in',
  session_unavailable: 'linkedin_sign_in',
  session_binding_mismatch: 'linkedin_account_changed',
  rate_limited: 'linkedin_throttled',
}

/**
 * A failed check ends the handler with a 409. Because it asserts its argument, the code after it
 * can use the checked value as present.
 */
function demand(holds: unknown, code: z.infer<typeof steps.localToolErrorCodeSchema>): asserts holds {
  if (!holds) throw new HttpError(409, { protocolVersion, code, message: code.replaceAll('_', ' '), retryable: false })
}

/**
 * State and version change together here. A state set without it would leave an outdated
 * expectedMissionVersion acceptable.
 */
function advance(invocation: Invocation, state: Invocation['state']) {
  invocation.state = state
  invocation.version += 1
}

const reply = ({ missionId, invocationId, version, state }: Invocation, fields: object = {}) =>
  Response.json({ protocolVersion, missionId, invocationId, missionVersion: version, state, ...fields })

/** The server's side of a read on a device: session, commit, start, complete or cancel, and continue. */
export default defineArea(({ device, shared, time }) => {
  const missions = shared(openMissions)
  /** From a ticket to its mission. */
  const tickets = new Map<string, string>()

  // A mission holds just its latest invocation, so the id of an earlier one conflicts, as does an
  // unknown mission. A body without an invocation id means the current one.
  function find(
    deviceId: string,
    { missionId, invocationId }: Pick<BoundInvocation, 'missionId'> & { invocationId?: string },
  ) {
    const invocation = missions.get(missionId)
    demand(invocation && (invocationId ?? invocation.invocationId) === invocation.invocationId, 'invocation_conflict')
    demand(invocation.deviceId === deviceId, 'unauthorized')
    return invocation
  }

  const step = <Body extends Pick<BoundInvocation, 'missionId'>>(
    schema: z.ZodType<Body>,
    handle: (invocation: Invocation, body: Body) => Response | Promise<Response>,
  ) =>
    device(async ({ request, deviceId }) => {
      const body = await readBody(request, schema)
      return handle(find(deviceId, body), body)
    })

  return {
    [`POST ${ROUTES.session}`]: step(hostCapabilitySessionRequestSchema, ({ quirk }, attestation) => {
      // What remains after these three fields is echoed as the binding, for the device to compare
      // with what it attested.
      const { missionId, protocolVersion: _, observedAt: __, ...binding } = attestation
      const ticket = randomBytes(24).toString('hex')
      tickets.set(ticket, missionId)
      return Response.json({
        protocolVersion,
        ticket,
        expiresAt: new Date(time.now() + TICKET_TTL_MS).toISOString(),
        binding: quirk === 'wrong binding' ? { ...binding, linkedinMemberId: 'another member' } : binding,
      })
    }),

    [`POST ${ROUTES.commit}`]: step(
      steps.commitLocalToolRequestSchema,
      (invocation, { ticket, expectedMissionVersion }) => {
        const { state, version, requestBinding, envelope, quirk } = invocation
        demand(tickets.get(ticket) === invocation.missionId, 'capability_unavailable')
        // A device that missed the answer may commit again. If the first commit raised version 1
        // to 2, the repeat still expects 1, which equals 2 - 1, and gets the same reply without
        // another transition.
        const isRepeat = state === 'committed' && expectedMissionVersion === version - 1
        demand(isRepeat || (state === 'requested' && expectedMissionVersion === version), 'stale_version')
        if (!isRepeat) advance(invocation, 'committed')
        return reply(invocation, { requestBinding, envelope: quirk === 'wrong envelope' ? WRONG_ENVELOPE : envelope })
      },
    ),

    [`POST ${ROUTES.start}`]: step(
      steps.startLocalToolRequestSchema,
      (invocation, { requestBinding, expectedMissionVersion }) => {
        demand(requestBinding === invocation.requestBinding && invocation.state !== 'requested', 'binding_mismatch')
        const isFirst = invocation.state === 'committed'
        // Just the first start has to know the version and is authorised to read. A later one,
        // also after a cancel, is told that it is a replay, so the read isn't authorised twice.
        demand(!isFirst || expectedMissionVersion === invocation.version, 'stale_version')
        if (isFirst) advance(invocation, 'provider_started')
        return reply(invocation, { providerReadAuthorized: isFirst, replayed: !isFirst })
      },
    ),

    [`POST ${ROUTES.complete}`]: step(
      steps.completeLocalToolRequestSchema,
      async (invocation, { requestBinding, result }) => {
        // The hash comes from the stored envelope, also when the commit sent the wrong one, so a
        // result has to name the request that the turn really made.
        const hash = await hashLinkedInAtomicReadProviderRequest(invocation.envelope)
        demand(
          requestBinding === invocation.requestBinding && result.requestIdentity?.providerRequestHash === hash,
          'binding_mismatch',
        )
        demand(invocation.state !== 'committed', 'invocation_conflict')
        // After completion or cancellation the reply just tells the state, and a receipt that is
        // already there isn't replaced.
        if (invocation.state !== 'provider_started') return reply(invocation)
        invocation.receipt = result
        advance(invocation, 'completed')
        // The receipt and the transition are in place before the answer gets lost, so a device
        // that sends its result again finds the invocation completed.
        return invocation.quirk === 'lost answer' ? new Response('Bad gateway', { status: 502 }) : reply(invocation)
      },
    ),

    [`POST ${ROUTES.cancel}`]: step(steps.cancelLocalToolRequestSchema, (invocation, { code }) => {
      // An end state is final: a late cancel doesn't discard a receipt, and a second one doesn't
      // replace the first failure code.
      if (invocation.state === 'completed' || invocation.state === 'cancelled') return reply(invocation)
      invocation.failure = code
      advance(invocation, 'cancelled')
      return reply(invocation)
    }),

    [`POST ${ROUTES.continue}`]: step(continueLocalToolChatSchema, async (invocation, { expectedMissionVersion }) => {
      const run = shared(runningTurns).get(invocation.turnId)
      demand(expectedMissionVersion === invocation.version, 'stale_version')
      // Claims 1 and 2 get 202, claim 3 goes on, and claim 4 is refused. Nothing is awaited
      // between the count and the check, so two requests can't both be the third.
      invocation.claims += 1
      if (invocation.claims <= EARLY_CLAIMS) return new Response(null, { status: 202 })
      demand(run && invocation.claims === EARLY_CLAIMS + 1, 'already_in_flight')
      // Without a receipt the cancel's code decides. A receipt with rate_limited stops the turn as
      // linkedin_throttled, and a code outside the table as failed.
      if (invocation.receipt?.status !== 'done') {
        const reason = STOP_REASONS[invocation.receipt?.errorCode ?? invocation.failure ?? ''] ?? 'failed'
        await run.stop(reason)
        return Response.json({ reason }, { status: 422 })
      }
      invocation.resume()
      // The turn opens its next stream in a later task.
      await setImmediate()
      return run.response()
    }),
  }
})
