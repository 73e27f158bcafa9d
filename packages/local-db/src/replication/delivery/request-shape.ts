import { parseJson } from '@zenqo/contracts/json.ts'
import { systemTime } from '@zenqo/contracts/time.ts'
import { isAboutAccess } from '../../engine/admission/access-problem.ts'
import type { AdmissionFence } from '../../engine/admission/admission-fence.ts'
import type { AdmissionSource } from '../../engine/admission/request-admission.ts'
import { requestWithAdmission } from '../../engine/admission/request-with-admission.ts'

/** The server doesn't offer the table. Waiting requests keep this message, by whose beginning it is known. */
export class UnavailableShapeError extends Error {
  override name = 'UnavailableShapeError'

  constructor(table: string) {
    super(`Shape unavailable: ${table}`)
  }
}

export interface ShapeSource extends AdmissionSource {
  fence: AdmissionFence
}

/** A connection can die without a word, as in sleep. While the stream waits for changes, the client minds that itself. */
const TIME_LIMIT_MS = 60_000

/**
 * Sends a request of a table's stream under the window's lease, which the answer renews. What it throws is tried again
 * later.
 */
export async function requestShape(source: ShapeSource, table: string, url: string, init: RequestInit) {
  const { fence, time = systemTime } = source
  const stamp = fence.capture()
  const timeLimit = new AbortController()
  const isWaiting = new URL(url).searchParams.get('live') === 'true'
  const timer = isWaiting
    ? null
    : time.after(TIME_LIMIT_MS, () => timeLimit.abort(new Error('The server took too long to answer')))
  const { response, requestedAt } = await requestWithAdmission(source, url, {
    ...init,
    signal: init.signal ? AbortSignal.any([init.signal, timeLimit.signal]) : timeLimit.signal,
    credentials: 'same-origin',
    cache: 'no-store',
  }).finally(() => timer?.cancel())
  // A refusal with a code has retired the fence by now.
  fence.assert(stamp)
  const { status } = response
  const isGone = status === 410 && !isAboutAccess(await readBody(response))
  if (status === 404 || isGone) throw new UnavailableShapeError(table)
  if ([401, 403, 410].includes(status)) throw new Error(`The server refused ${table} with status ${status}`)
  if (response.ok || status === 409) renewLease(fence, response.headers, requestedAt)
  return response
}

/** Null when it is no JSON. Fails when it breaks off: what it would have said, nobody knows. */
const readBody = async (response: Response) => parseJson(await response.text()) ?? null

function renewLease(fence: AdmissionFence, headers: Headers, requestedAt: number) {
  const verifiedAt = Number(headers.get('x-zenqo-admission-verified-at'))
  const expiresAt = Number(headers.get('x-zenqo-admission-expires-at'))
  if (!verifiedAt || !expiresAt) return
  // The answer to a request that has waited for changes can end sooner than what the window has.
  const endsLater = requestedAt + expiresAt - verifiedAt > fence.requestStartedAt() + fence.remainingLeaseMs
  if (endsLater) fence.renew({ ...fence.admission, verifiedAt, expiresAt }, requestedAt)
}
