import type { ChatTurnStopReason } from '@zenqo/contracts/chat/stop-reasons.ts'
import { record } from '@zenqo/contracts/json.ts'
import {
  continuationFits,
  isLocalToolPageContinuation,
  isLocalToolProviderBindingVerification,
  isLocalToolRequestHandle,
} from '@zenqo/contracts/local-tools/page-checks.ts'
import {
  LOCAL_TOOL_PROTOCOL_VERSION,
  localToolHostFailureCodeSchema,
  type BoundInvocation,
  type ContinueLocalToolChat,
  type LocalToolHostFailure,
  type LocalToolHostFailureCode,
  type LocalToolProviderBindingProof,
  type LocalToolRequestHandle,
} from '@zenqo/contracts/local-tools/records.ts'
import type { StreamedMessage } from '../turns/streamed-message.ts'
import type { LocalToolHost } from './bridge.ts'
import { callHost, STOPPED_MESSAGE } from './call-host.ts'

const LOCAL_TOOL_HOST_TIMEOUT_MS = 125_000
const LOCAL_TOOL_BINDING_VERIFY_TIMEOUT_MS = 15_000

export interface SettledRead {
  ok: true
  pointer: ContinueLocalToolChat
  providerBindingProof: LocalToolProviderBindingProof | null
}

const ABORTED = { ok: false, reason: 'aborted', message: STOPPED_MESSAGE } as const

export type ExecuteOutcome =
  | SettledRead
  | typeof ABORTED
  | { ok: false; reason: 'host_failure'; failure: LocalToolHostFailure }
  | { ok: false; reason: 'retry_host' }
export type RecoverOutcome =
  | SettledRead
  | typeof ABORTED
  | { ok: false; reason: 'failed'; stop: ChatTurnStopReason; message: string }
export type VerifyOutcome = { ok: true } | { ok: false; reason: ChatTurnStopReason; message: string }

export function localToolRequestFromMessage({ parts }: StreamedMessage): LocalToolRequestHandle | null {
  const requests = parts.filter(part => part.type === 'data-local-tool-request').map(part => part.data)
  return requests.findLast(isLocalToolRequestHandle) ?? null
}

function settledRead(answer: unknown, invocation: BoundInvocation): SettledRead | null {
  const { ok, continuation, providerBindingProof } = record(answer) ?? {}
  const read = { continuation, providerBindingProof }
  if (ok !== true || !isLocalToolPageContinuation(read) || !continuationFits(read, invocation)) return null
  return { ok, pointer: read.continuation, providerBindingProof: read.providerBindingProof }
}

function hostFailure(handle: LocalToolRequestHandle, code: LocalToolHostFailureCode): ExecuteOutcome {
  const { missionId, invocationId, expectedMissionVersion } = handle
  const invocation = { missionId, invocationId, expectedMissionVersion }
  return {
    ok: false,
    reason: 'host_failure',
    failure: { protocolVersion: LOCAL_TOOL_PROTOCOL_VERSION, ...invocation, code },
  }
}

export async function executeLocalToolThroughHost(
  handle: LocalToolRequestHandle,
  signal: AbortSignal,
  { bridge, time }: LocalToolHost,
): Promise<ExecuteOutcome> {
  const timeout = { time, ms: LOCAL_TOOL_HOST_TIMEOUT_MS }
  const call = await callHost(() => bridge?.executeLocalTool?.(handle), signal, timeout)
  if (call.kind === 'aborted') return ABORTED
  if (call.kind === 'unavailable') return hostFailure(handle, 'session_unavailable')
  if (call.kind !== 'answered') return { ok: false, reason: 'retry_host' }
  const code = localToolHostFailureCodeSchema.safeParse(record(call.answer)?.code).data
  return settledRead(call.answer, handle) ?? hostFailure(handle, code ?? 'protocol_error')
}

/** Has the host close a read that failed, so that the turn can go on without its result. */
export async function cancelLocalToolAfterHostFailure(
  failure: LocalToolHostFailure,
  signal: AbortSignal,
  { bridge }: LocalToolHost,
): Promise<RecoverOutcome> {
  const failed = (stop: ChatTurnStopReason, message: string) =>
    ({ ok: false, reason: 'failed', stop, message }) as const
  const call = await callHost(() => bridge?.recoverLocalToolFailure?.(failure), signal)
  if (call.kind === 'aborted') return ABORTED
  if (call.kind !== 'answered')
    return failed('device_unreachable', 'Could not reconcile the desktop local host failure.')
  return settledRead(call.answer, failure) ?? failed('failed', 'Could not safely close the failed desktop local read.')
}

const unverified = (reason: ChatTurnStopReason, message: string): VerifyOutcome => ({ ok: false, reason, message })

const UNANSWERED_VERIFICATION = {
  aborted: unverified('stopped', STOPPED_MESSAGE),
  timed_out: unverified('device_unreachable', 'The LinkedIn session could not be verified before showing this result.'),
  unavailable: unverified('device_unreachable', 'The desktop LinkedIn session verifier is unavailable.'),
  rejected: unverified('device_unreachable', 'The desktop LinkedIn session could not be verified.'),
}

/** Asks whether the LinkedIn account that made the read is still the one signed in. */
export async function verifyLocalToolProviderBindingThroughHost(
  proof: LocalToolProviderBindingProof,
  signal: AbortSignal,
  { bridge, time }: LocalToolHost,
): Promise<VerifyOutcome> {
  const timeout = { time, ms: LOCAL_TOOL_BINDING_VERIFY_TIMEOUT_MS }
  const call = await callHost(() => bridge?.verifyLocalToolProviderBinding?.(proof), signal, timeout)
  if (call.kind !== 'answered') return UNANSWERED_VERIFICATION[call.kind]
  const { answer } = call
  if (!isLocalToolProviderBindingVerification(answer)) {
    return unverified('failed', 'The desktop returned an invalid session proof.')
  }
  if (answer.ok) return { ok: true }
  switch (answer.code) {
    case 'binding_mismatch':
      return unverified('linkedin_account_changed', 'The LinkedIn account changed during this search.')
    case 'not_authenticated':
      return unverified('linkedin_sign_in', 'The LinkedIn session is signed out on this device.')
    default:
      return unverified('failed', `The LinkedIn session check failed: ${answer.code}.`)
  }
}
