import type {
  ContinueLocalToolChat,
  LOCAL_TOOL_INVALID_HANDLE_CODE,
  LOCAL_TOOL_PROTOCOL_VERSION,
  LOCAL_TOOL_PROVIDER_BINDING_VERIFICATION_FAILURE_CODES,
  LocalToolHostFailure,
  LocalToolHostFailureCode,
  LocalToolProviderBindingProof,
} from './records.ts'

export interface LocalToolHostIdentity {
  protocolVersion: typeof LOCAL_TOOL_PROTOCOL_VERSION
  deviceId: string
}

export type LocalToolExecuteResult =
  | { ok: true; continuation: ContinueLocalToolChat; providerBindingProof: LocalToolProviderBindingProof | null }
  | {
      ok: false
      code: typeof LOCAL_TOOL_INVALID_HANDLE_CODE | LocalToolHostFailureCode
      continuation: null
      failure: LocalToolHostFailure | null
    }

export type LocalToolRecoverPendingResult = {
  /** Of the invocations that were settled. */
  continuations: ContinueLocalToolChat[]
  /** How many could not be settled. */
  unresolvedCount: number
} & ({ ok: true } | { ok: false; code: string })

export type LocalToolBindingVerification =
  | { ok: true; current: true }
  | {
      ok: false
      current: false
      code: (typeof LOCAL_TOOL_PROVIDER_BINDING_VERIFICATION_FAILURE_CODES)[number]
    }

export interface LocalToolContinuationResponse {
  status: number
  /** The event stream as text, or a JSON object whose `error` names the failure. */
  body: string
  conversationId: string | null
}
