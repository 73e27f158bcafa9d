import { AdmissionFailure } from '../engine/admission/admission-fence.ts'
import { AdmissionRequestError } from '../engine/admission/request-admission.ts'

const { message: ACCESS_MESSAGE } = new AdmissionFailure('locked')

/** Whether access to the workspace was the reason, however deep it lies. */
export function isAdmissionError(error: unknown): boolean {
  const seen = new Set<unknown>()
  for (let cause = error; cause instanceof Error && !seen.has(cause); cause = cause.cause) {
    if (cause.message === ACCESS_MESSAGE) return true
    seen.add(cause)
  }
  return false
}

/** Whether the next attempt may succeed: the server could not be asked, or the lease had just lapsed. */
export const isTransientAdmissionFailure = (error: unknown): boolean =>
  error instanceof AdmissionRequestError
    ? error.code === 'context_unavailable'
    : error instanceof AdmissionFailure && error.state === 'locked'
