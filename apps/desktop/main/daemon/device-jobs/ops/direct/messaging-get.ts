import type { DeviceJobReceipt } from '@zenqo/contracts/devices/device-jobs.ts'
import { parseJson } from '@zenqo/contracts/json.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { asList, member } from '../../../../linkedin/parsing/json-values.ts'
import type { ProfileReaderDeps } from '../../../../linkedin/profiles/profile-request.ts'
import { readResponseReceipt } from '../../../../linkedin/profiles/read-receipt.ts'
import { voyagerHeaders } from '../../../../linkedin/voyager/headers.ts'
import { type DeviceJobOpOutcome, durationSince, transient } from '../outcome.ts'
import { blockedOutcome, receiptOf } from './receipts.ts'

export interface DirectReadDeps extends ProfileReaderDeps {
  time: Pick<Time, 'now'>
}

type MessagingAnswer =
  | { kind: 'json'; json: unknown; receipt: DeviceJobReceipt }
  /** The outcome is the same for every kind of page. */
  | { kind: 'stopped'; outcome: DeviceJobOpOutcome }
  /** `isStale`: LinkedIn no longer knows the pinned query. */
  | { kind: 'failed'; status: number; isStale: boolean; receipt: DeviceJobReceipt }

const STALE_MARKERS = /persisted ?query|unknown query|queryId/i
const STALE_SEARCH_LENGTH = 4096
const TRANSPORT_CODES: Record<string, string> = { TimeoutError: 'timeout', AbortError: 'aborted' }

export async function getMessagingJson(url: string, deps: DirectReadDeps): Promise<MessagingAnswer> {
  const startedAt = deps.time.now()
  try {
    const headers = { ...voyagerHeaders(deps.pins, deps.csrf), accept: 'application/graphql' }
    const response = await deps.http.fetch({ url, method: 'GET', headers, timeoutMs: deps.fetchTimeoutMs })
    const body = await response.text()
    const receipt = receiptOf(readResponseReceipt(response, body), durationSince(startedAt, deps.time))
    const failed = (isStale: boolean, failedReceipt = receipt): MessagingAnswer => {
      const outcome = blockedOutcome(response.status, failedReceipt)
      return outcome
        ? { kind: 'stopped', outcome }
        : { kind: 'failed', status: response.status, isStale, receipt: failedReceipt }
    }

    if (!response.ok) return failed(isStaleQuery(response.status, body))
    const json = parseJson(body)
    if (json === undefined) return failed(false, { ...receipt, classification: 'malformed' })
    if (hasGraphQlErrorsOnly(json)) return failed(true)
    return { kind: 'json', json, receipt: { ...receipt, classification: 'available' } }
  } catch (error) {
    const code = error instanceof Error ? TRANSPORT_CODES[error.name] : undefined
    return { kind: 'stopped', outcome: transient(code ?? 'network') }
  }
}

const isStaleQuery = (status: number, body: string) =>
  status === 400 || status === 422 || (status < 500 && STALE_MARKERS.test(body.slice(0, STALE_SEARCH_LENGTH)))

const hasGraphQlErrorsOnly = (json: unknown) =>
  asList(member(json, 'errors')).length > 0 && (member(json, 'data', 'data') ?? null) === null
