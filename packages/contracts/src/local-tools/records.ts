import { z } from 'zod'
import { timestampWithOffset, uuid } from '../fields.ts'

export const LEGACY_LOCAL_TOOL_PROTOCOL_VERSION = 'zenqo.local-tool.v1'
export const LOCAL_TOOL_PROTOCOL_VERSION = 'zenqo.local-tool.v2'
export const SUPPORTED_CHAT_LOCAL_TOOL_PROTOCOL_VERSIONS = [
  LEGACY_LOCAL_TOOL_PROTOCOL_VERSION,
  LOCAL_TOOL_PROTOCOL_VERSION,
] as const

export const LOCAL_TOOL_CAPABILITIES = [
  'linkedin.resolve_location',
  'linkedin.search_people',
  'linkedin.find_relationship_candidates',
  'linkedin.get_profile',
  'linkedin.collect_candidate_evidence',
] as const
export type LocalToolCapability = (typeof LOCAL_TOOL_CAPABILITIES)[number]

export const LOCAL_TOOL_HOST_FAILURE_CODES = [
  'expired',
  'not_authenticated',
  'session_unavailable',
  'binding_mismatch',
  'server_error',
  'storage_error',
  'protocol_error',
] as const
export type LocalToolHostFailureCode = (typeof LOCAL_TOOL_HOST_FAILURE_CODES)[number]
export const localToolHostFailureCodeSchema = z.enum(LOCAL_TOOL_HOST_FAILURE_CODES)

export const LOCAL_TOOL_INVALID_HANDLE_CODE = 'invalid_handle'

export const LOCAL_TOOL_PROVIDER_BINDING_VERIFICATION_FAILURE_CODES = [
  'invalid_proof',
  'storage_error',
  'not_authenticated',
  'binding_mismatch',
] as const

export const protocolVersion = z.literal(LOCAL_TOOL_PROTOCOL_VERSION)
export const missionVersion = z.int().min(0)

/** Names one invocation, at the mission version that the sender expects. */
export type BoundInvocation = z.infer<typeof boundInvocationSchema>
export const boundInvocationSchema = z.strictObject({
  protocolVersion,
  missionId: uuid,
  invocationId: uuid,
  expectedMissionVersion: missionVersion,
})

/** One bounded read that the agent asks of a device. The page passes it on unchanged. */
export type LocalToolRequestHandle = z.infer<typeof localToolRequestHandleSchema>
export const localToolRequestHandleSchema = boundInvocationSchema.extend({
  capability: z.enum(LOCAL_TOOL_CAPABILITIES),
  expiresAt: timestampWithOffset,
})

/** Names the finished invocation whose LinkedIn session is to be compared with the one signed in now. */
export type LocalToolProviderBindingProof = BoundInvocation
export const localToolProviderBindingProofSchema = boundInvocationSchema

export type LocalToolHostFailure = z.infer<typeof localToolHostFailureSchema>
export const localToolHostFailureSchema = boundInvocationSchema.extend({ code: localToolHostFailureCodeSchema })

/** The continuation pointer: the mission version at which the chat goes on. */
export type ContinueLocalToolChat = z.infer<typeof continueLocalToolChatSchema>
export const continueLocalToolChatSchema = boundInvocationSchema.omit({ invocationId: true })
