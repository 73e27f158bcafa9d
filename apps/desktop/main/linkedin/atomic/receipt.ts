import {
  type BoundTerminalReceipt,
  linkedinAtomicReadTerminalReceiptSchema,
  linkedinAtomicReadBoundTerminalReceiptSchema,
  type TerminalReceipt,
} from '@zenqo/contracts/linkedin/atomic-read/receipts.ts'
import { hashLinkedInAtomicReadProviderRequest } from '@zenqo/contracts/linkedin/atomic-read/request-hash.ts'
import {
  type AtomicReadEnvelope,
  type AtomicReadOperation,
  type CandidateEvidenceRead,
  evidenceSubjectOf,
} from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import {
  type AtomicReadErrorCode,
  linkedinAtomicReadErrorCodeSchema,
  linkedinAtomicReadFailureResultSchema,
} from '@zenqo/contracts/linkedin/atomic-read/results.ts'
import type { AtomicReadOutcome } from './outcome.ts'

export const normalizedFailureCode = (value: unknown): AtomicReadErrorCode =>
  linkedinAtomicReadErrorCodeSchema.safeParse(value).data ?? 'provider_error'

const failedReceipt = (operation: AtomicReadOperation | null, errorCode: AtomicReadErrorCode) =>
  ({ status: 'failed', operation, resultJson: { operation }, errorCode }) as const

/** A result that breaks its contract, or the size bound, is reported as "output_invalid". */
export function linkedInAtomicReadTerminalReceipt(
  operation: AtomicReadOperation | null,
  outcome: AtomicReadOutcome,
): TerminalReceipt {
  if (!outcome.ok) {
    const receipt = failedReceipt(operation, normalizedFailureCode(outcome.errorCode))
    const report = linkedinAtomicReadFailureResultSchema.safeParse(outcome.resultJson).data
    return operation === 'search_people' && report ? { ...receipt, resultJson: report } : receipt
  }
  if (operation === null) return failedReceipt(null, 'provider_error')
  const done = { status: 'done', operation, resultJson: outcome.resultJson, errorCode: null }
  return linkedinAtomicReadTerminalReceiptSchema.safeParse(done).data ?? failedReceipt(operation, 'output_invalid')
}

/** The receipt for the server's invocation. It names the request that it answers, whatever the outcome. */
export async function linkedInAtomicReadBoundTerminalReceipt(
  envelope: AtomicReadEnvelope,
  invocationBinding: string,
  outcome: AtomicReadOutcome,
): Promise<BoundTerminalReceipt> {
  const providerRequestHash = await hashLinkedInAtomicReadProviderRequest(envelope)
  const requestIdentity = { providerRequestHash, invocationBinding }
  const receipt = { ...linkedInAtomicReadTerminalReceipt(envelope.operation, outcome), requestIdentity }
  const isValid = linkedinAtomicReadBoundTerminalReceiptSchema.safeParse(receipt).success
  if (isValid && candidateEvidenceReceiptMatchesEnvelope(envelope, receipt)) return receipt
  return { ...failedReceipt(envelope.operation, 'output_invalid'), requestIdentity }
}

export function candidateEvidenceReceiptMatchesEnvelope(
  envelope: AtomicReadEnvelope,
  receipt: TerminalReceipt,
): boolean {
  if (envelope.operation !== 'collect_candidate_evidence' || receipt.status !== 'done') return true
  if (receipt.resultJson.operation !== 'collect_candidate_evidence') return false
  const subjectsOf = (items: readonly CandidateEvidenceRead[]) =>
    JSON.stringify(items.map(item => [item.index, item.operation, evidenceSubjectOf(item)]))
  return subjectsOf(receipt.resultJson.data) === subjectsOf(envelope.input.reads)
}
