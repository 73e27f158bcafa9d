import type {
  AtomicReadErrorCode,
  AtomicReadFailureResult,
  AtomicReadSuccessResult,
} from '@zenqo/contracts/linkedin/atomic-read/results.ts'
import type { SduiReadFailure } from '../sdui/failure.ts'

interface AtomicReadSuccess {
  ok: true
  resultSummary: string
  /** Not yet validated against its contract; `linkedInAtomicReadTerminalReceipt` does that. */
  resultJson: AtomicReadSuccessResult
  providerCode?: string
}

export interface AtomicReadFailure {
  ok: false
  errorCode: AtomicReadErrorCode
  providerCode?: string
  /** A failed search keeps its facet report. */
  resultJson?: AtomicReadFailureResult
}

export type AtomicReadOutcome = AtomicReadSuccess | AtomicReadFailure

export const failed = (errorCode: AtomicReadErrorCode): AtomicReadFailure => ({ ok: false, errorCode })

export function succeeded(
  resultSummary: string,
  resultJson: AtomicReadSuccessResult,
  capped = false,
): AtomicReadSuccess {
  return { ok: true, resultSummary, resultJson, ...(capped && { providerCode: 'sdui:search_capped' }) }
}

export function failedSduiRead(failure: SduiReadFailure): AtomicReadFailure {
  const outcome = failed(failureCode(failure))
  if (failure.reason === 'unrecognized_response' && failure.check) outcome.providerCode = `sdui:${failure.check}`
  return outcome
}

function failureCode({ reason }: SduiReadFailure): AtomicReadErrorCode {
  if (reason === 'budget_exhausted') return 'rate_limited'
  return reason === 'session_required' ? 'no_session' : reason
}

/** "1 page", "2 pages". */
export const counted = (count: number, one: string, many = `${one}s`) => `${count} ${count === 1 ? one : many}`
