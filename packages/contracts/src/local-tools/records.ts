export const LOCAL_TOOL_PROTOCOL_VERSION = 'zenqo.local-tool.v2'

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

interface InvocationKeys {
  protocolVersion: typeof LOCAL_TOOL_PROTOCOL_VERSION
  missionId: string
  invocationId: string
  expectedMissionVersion: number
}

/** One bounded read that the agent asks of a device. The page passes it on unchanged. */
export interface LocalToolRequestHandle extends InvocationKeys {
  capability: LocalToolCapability
  /** ISO 8601. */
  expiresAt: string
}

/** Names the finished invocation whose LinkedIn session is to be compared with the one signed in now. */
export interface LocalToolProviderBindingProof extends InvocationKeys {}

export interface LocalToolHostFailure extends InvocationKeys {
  code: LocalToolHostFailureCode
}

/** Where the chat goes on. */
export interface ContinueLocalToolChat {
  protocolVersion: typeof LOCAL_TOOL_PROTOCOL_VERSION
  missionId: string
  expectedMissionVersion: number
}
