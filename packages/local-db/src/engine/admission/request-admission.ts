/*
 * Asks the server for access to one user's workspace and checks the answer before handing it on.
 * The scope is asserted first, outside the `try`, so an error from that check reaches the caller
 * as it is. The request and the checks of its answer share one time limit and end either in an
 * admission tied to the moment the request started or in an `AdmissionRequestError` whose code
 * says why.
 */
import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import { z } from 'zod'
import { assertScope, type AccountScope } from './account-scope.ts'
import { type Admission, admissionHeaders, admissionSchema, rememberRequestStart, schemaEpoch } from './admission.ts'

const TIME_LIMIT_MS = 10_000

/** Refusals that say something lasting about access. */
const REFUSALS = ['session_rejected', 'membership_revoked', 'admission_changed'] as const
type AdmissionRequestCode = (typeof REFUSALS)[number] | 'context_unavailable' | 'admission_invalid'

export class AdmissionRequestError extends Error {
  override name = 'AdmissionRequestError'
  readonly code: AdmissionRequestCode

  constructor(code: AdmissionRequestCode, options?: ErrorOptions) {
    const message =
      code === 'context_unavailable'
        ? 'Cannot verify application access. Reconnect and retry.'
        : 'Application access requires a current session'
    super(message, options)
    this.code = code
  }
}

export interface AdmissionSource {
  /** The page's own origin. */
  origin: string
  /** Default: the page's `fetch`. */
  request?: (url: string, init: RequestInit) => Promise<Response>
  time?: Time
}

/** Looks the function up at each call, since the page puts its own way to the server in its place. */
export const pageRequest = (url: string, init: RequestInit) => globalThis.fetch(url, init)

/** Asks the server for a lease on a workspace; `previous` is the one held so far. */
export async function requestAdmission(options: AdmissionSource & { scope: AccountScope }, previous?: Admission) {
  const { scope, origin, request = pageRequest, time = systemTime } = options
  assertScope(scope)
  const timeLimit = new AbortController()
  const timer = time.after(TIME_LIMIT_MS, () => timeLimit.abort(new Error('The server took too long to answer')))
  // Read before the request leaves, so the time it spends on the way counts as elapsed.
  const startedAt = time.monotonic()
  try {
    const response = await request(`${origin}/api/data/session`, {
      credentials: 'same-origin',
      cache: 'no-store',
      redirect: 'error',
      signal: timeLimit.signal,
      headers: previous ? admissionHeaders(previous) : firstRequestHeaders(scope),
    })
    if (!response.ok) throw new AdmissionRequestError(await readRefusal(response))
    // A body of the wrong shape leaves `data` undefined and becomes 'admission_invalid', while one
    // that isn't JSON throws and ends as 'context_unavailable'.
    const { data: admission } = admissionSchema.safeParse(await response.json())
    if (!admission) throw new AdmissionRequestError('admission_invalid')
    if (admission.userId !== scope.userId || admission.workspaceId !== scope.workspaceId) {
      throw new AdmissionRequestError('admission_changed')
    }
    return rememberRequestStart(admission, startedAt)
  } catch (error) {
    if (error instanceof AdmissionRequestError) throw error
    throw new AdmissionRequestError('context_unavailable', { cause: error })
  } finally {
    // Runs after the body has been read, since `json()` is awaited inside the `try`, so the limit
    // covers a slow body too.
    timer.cancel()
  }
}

const firstRequestHeaders = (scope: AccountScope) => ({
  'x-zenqo-data-schema': String(schemaEpoch),
  'x-zenqo-expected-user-id': scope.userId,
  'x-zenqo-expected-workspace-id': scope.workspaceId,
})

const refusalSchema = z.object({ code: z.enum(REFUSALS) })

async function readRefusal(response: Response): Promise<AdmissionRequestCode> {
  // A 500 says nothing lasting about access, so its body isn't read. A 403 with
  // 'membership_revoked' keeps that code; with a code outside `REFUSALS` it counts as
  // 'context_unavailable'.
  if (response.status !== 401 && response.status !== 403) return 'context_unavailable'
  return refusalSchema.safeParse(await response.json()).data?.code ?? 'context_unavailable'
}
