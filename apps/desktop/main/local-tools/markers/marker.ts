import { boundedText } from '@zenqo/contracts/fields.ts'
import { linkedinAtomicReadEnvelopeSchema } from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import { opaqueSessionId } from '@zenqo/contracts/local-tools/attestation.ts'
import { capabilityForLinkedInOperation } from '@zenqo/contracts/local-tools/capability.ts'
import { localToolEngineTerminalReceiptSchema, requestBinding } from '@zenqo/contracts/local-tools/invocation-steps.ts'
import { guardOf, pageUuid } from '@zenqo/contracts/local-tools/page-checks.ts'
import {
  type BoundInvocation,
  LOCAL_TOOL_CAPABILITIES,
  type LocalToolRequestHandle,
  missionVersion,
  protocolVersion,
} from '@zenqo/contracts/local-tools/records.ts'
import { z } from 'zod'

export const isMarkerId = guardOf(pageUuid)
export const sessionFingerprint = z.string().regex(/^[\da-f]{64}$/)

/** The LinkedIn session under which an invocation was committed and read. */
export type LocalToolProviderBinding = z.infer<typeof providerBinding>
const providerBinding = z.strictObject({
  linkedinSessionId: opaqueSessionId,
  linkedinMemberId: boundedText(1, 200),
  sessionFingerprint,
})

const base = z.strictObject({
  protocolVersion,
  missionId: pageUuid,
  invocationId: pageUuid,
  /** The version that the handle carried. */
  requestMissionVersion: missionVersion,
  /** The version that the server reported last. */
  expectedMissionVersion: missionVersion,
  capability: z.enum(LOCAL_TOOL_CAPABILITIES),
  expiresAt: z.string().refine(text => Number.isFinite(Date.parse(text))),
  ownerUserId: pageUuid,
  ownerDeviceId: pageUuid,
})

/** Committed with the server. From "provider_started" on, LinkedIn may have been read, and is never read again. */
const committed = base
  .extend({
    state: z.enum(['start_requested', 'provider_started']),
    envelope: linkedinAtomicReadEnvelopeSchema,
    requestBinding,
    ...providerBinding.shape,
  })
  .refine(({ envelope, capability }) => capabilityForLinkedInOperation(envelope.operation) === capability)

/** Holds the read's receipt until the server has accepted it. */
const terminalPending = base
  .extend({
    state: z.literal('terminal_pending'),
    requestBinding,
    result: localToolEngineTerminalReceiptSchema,
    providerBinding,
  })
  .refine(
    ({ result, capability }) => result.operation && capabilityForLinkedInOperation(result.operation) === capability,
  )

const finished = base.extend({
  state: z.literal('finished'),
  requestBinding: requestBinding.nullable(),
  providerBinding: providerBinding.nullable(),
})

/** How far an invocation got. It is stored before each next step, so that a crash resumes it. */
export const markerSchema = z.union([committed, terminalPending, finished])
export type LocalToolInvocationMarker = z.infer<typeof markerSchema>
export type MarkerBase = z.infer<typeof base>
export type CommittedMarker = z.infer<typeof committed>
export type TerminalPendingMarker = z.infer<typeof terminalPending>
export type FinishedMarker = z.infer<typeof finished>

const lenientBase = z.object(base.shape)
export const baseOf = (marker: MarkerBase): MarkerBase => lenientBase.parse(marker)

export const invocationOf = ({
  protocolVersion,
  missionId,
  invocationId,
  expectedMissionVersion,
}: BoundInvocation) => ({
  protocolVersion,
  missionId,
  invocationId,
  expectedMissionVersion,
})

/** Names the invocation to the page, and no account, member or session. */
export const proofOf = (marker: MarkerBase) =>
  invocationOf({ ...marker, expectedMissionVersion: marker.requestMissionVersion })

export const handleOf = (marker: MarkerBase): LocalToolRequestHandle => ({
  ...proofOf(marker),
  capability: marker.capability,
  expiresAt: marker.expiresAt,
})

export function providerBindingOf(marker: LocalToolInvocationMarker): LocalToolProviderBinding | null {
  if ('providerBinding' in marker) return marker.providerBinding
  const { linkedinSessionId, linkedinMemberId, sessionFingerprint } = marker
  return { linkedinSessionId, linkedinMemberId, sessionFingerprint }
}
