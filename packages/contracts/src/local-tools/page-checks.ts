/*
 * Narrows the wire records to what a page accepts and turns the schemas into type guards. The
 * narrowed handle, pointer, proof and failure replace the id fields of their records, and a
 * continuation joins a pointer to an optional proof. `continuationFits` then compares an accepted
 * answer with the invocation it belongs to, which a guard on the answer alone cannot do.
 */
import { z } from 'zod'
import { boundedText } from '../fields.ts'
import {
  boundInvocationSchema,
  continueLocalToolChatSchema,
  LOCAL_TOOL_PROVIDER_BINDING_VERIFICATION_FAILURE_CODES,
  localToolHostFailureSchema,
  localToolRequestHandleSchema,
  type BoundInvocation,
} from './records.ts'

// What the page checks before it trusts a host. Stricter than the wire records: ids are UUIDs of versions 1 to 5.

export const pageUuid = z.string().regex(/^[\da-f]{8}-[\da-f]{4}-[1-5][\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/i)
const ids = { missionId: pageUuid, invocationId: pageUuid }
/**
 * The pattern demands "Z" or an offset, as a time without one would be read in the local zone. The
 * parse then refuses text that ends correctly but is no date.
 */
const expiresAt = boundedText(1, 64)
  .regex(/(Z|[+-]\d\d:\d\d)$/)
  .refine(text => Number.isFinite(Date.parse(text)))

export const pageHandle = localToolRequestHandleSchema.extend({ ...ids, expiresAt })
export const pagePointer = continueLocalToolChatSchema.extend({ missionId: pageUuid })
export const pageProof = boundInvocationSchema.extend(ids)
export const pageHostFailure = localToolHostFailureSchema.extend(ids)
export const pageVerification = z.union([
  z.strictObject({ ok: z.literal(true), current: z.literal(true) }),
  z.strictObject({
    ok: z.literal(false),
    current: z.literal(false),
    code: z.enum(LOCAL_TOOL_PROVIDER_BINDING_VERIFICATION_FAILURE_CODES),
  }),
])

export type LocalToolPageContinuation = z.infer<typeof pageContinuation>
/**
 * A proof may be null; if present, it must name the continuation's mission. Versions are left to
 * `continuationFits`.
 */
export const pageContinuation = z
  .strictObject({ continuation: pagePointer, providerBindingProof: pageProof.nullable() })
  .refine(({ continuation, providerBindingProof: proof }) => !proof || proof.missionId === continuation.missionId)

/**
 * Only the verdict of the parse is used. Callers keep the value they passed in, so a default or
 * transform added to a schema would not reach them.
 */
export const guardOf =
  <Value>(schema: z.ZodType<Value>) =>
  (value: unknown): value is Value =>
    schema.safeParse(value).success

export const isLocalToolRequestHandle = guardOf(pageHandle)
export const isContinueLocalToolChat = guardOf(pagePointer)
export const isLocalToolProviderBindingProof = guardOf(pageProof)
export const isLocalToolHostFailure = guardOf(pageHostFailure)
export const isLocalToolProviderBindingVerification = guardOf(pageVerification)
export const isLocalToolPageContinuation = guardOf(pageContinuation)

/**
 * The version counts as well as the ids: the same invocation at another expected version is not
 * the same here.
 */
export const isSameInvocation = (a: BoundInvocation, b: BoundInvocation) =>
  a.missionId === b.missionId &&
  a.invocationId === b.invocationId &&
  a.expectedMissionVersion === b.expectedMissionVersion

/** Whether a host's answer moves this invocation's mission forward, and proves no other invocation. */
export function continuationFits(answer: LocalToolPageContinuation, invocation: BoundInvocation): boolean {
  // For an invocation that expects version 1, a continuation at 1 does not fit and one at 2 does.
  // A proof, if given, must still carry version 1, that of the invocation itself.
  const { continuation, providerBindingProof } = answer
  return (
    continuation.missionId === invocation.missionId &&
    continuation.expectedMissionVersion > invocation.expectedMissionVersion &&
    (!providerBindingProof || isSameInvocation(providerBindingProof, invocation))
  )
}
