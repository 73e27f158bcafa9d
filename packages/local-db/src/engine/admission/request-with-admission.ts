/*
 * Sends data requests with the headers of the fence's admission and reports refusals back to the
 * fence. A renewable code leads to a new admission and a second send, which reads the fence again
 * for its headers and start time. A second refusal is reported too, but there is no third try.
 */
import type { Time } from '@zenqo/contracts/time.ts'
import { z } from 'zod'
import type { AdmissionFence } from './admission-fence.ts'
import { admissionHeaders } from './admission.ts'
import { AdmissionRequestError, type AdmissionSource, pageRequest, requestAdmission } from './request-admission.ts'

const REFUSING_STATUSES = [400, 401, 403, 409, 410]
const RENEWABLE_CODES = ['admission_expired', 'invalid_admission']
const problemSchema = z.object({ code: z.string() })

export interface AdmittedRequestOptions extends AdmissionSource {
  fence: AdmissionFence
  /** The fence's clock. */
  time?: Time
}

/**
 * Sends a data request under the fence's lease. When the server no longer knows that lease, renews it and sends the
 * request once more. `requestedAt`, on the fence's clock, belongs to the request that got the response.
 */
export async function requestWithAdmission(options: AdmittedRequestOptions, url: string, init: RequestInit = {}) {
  // `init` may be sent twice, so its body has to be one that can be read again, such as a string.
  const first = await send(options, url, init)
  const code = await readProblem(first.response)
  if (code === null) return first
  options.fence.observeFailure(code)
  if (!RENEWABLE_CODES.includes(code)) return first
  await renew(options)
  const second = await send(options, url, init)
  const secondCode = await readProblem(second.response)
  if (secondCode !== null) options.fence.observeFailure(secondCode)
  return second
}

async function send({ fence, request = pageRequest }: AdmittedRequestOptions, url: string, init: RequestInit) {
  const requestedAt = fence.requestStartedAt()
  const headers = new Headers(init.headers)
  // `set` replaces a header of the same name from the caller, so the lease's values win.
  for (const [name, value] of Object.entries(admissionHeaders(fence.admission))) headers.set(name, value)
  return { response: await request(url, { ...init, headers }), requestedAt }
}

async function readProblem(response: Response) {
  if (!REFUSING_STATUSES.includes(response.status)) return null
  // Reads a copy, because the caller still gets this response and needs its body unread. A body
  // that isn't JSON counts as having no code.
  const body: unknown = await response
    .clone()
    .json()
    .catch(() => null)
  return problemSchema.safeParse(body).data?.code ?? null
}

async function renew(options: AdmittedRequestOptions) {
  const { fence } = options
  try {
    fence.renew(await requestAdmission({ ...options, scope: fence.admission }, fence.admission))
  } catch (error) {
    // Only a failed admission request has a code to report. The error goes on to the caller either
    // way, and the data request isn't sent again.
    if (error instanceof AdmissionRequestError) fence.observeFailure(error.code)
    throw error
  }
}
