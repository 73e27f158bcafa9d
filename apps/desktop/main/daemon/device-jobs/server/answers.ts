/*
 * Turns the status and body of a server response into one of five kinds of answer, on which the
 * runner decides what becomes of a job. Claims and op results go through the same parser; a claim
 * also keeps the status, the job's view and the body. Parts that don't have the expected shape
 * become a default, null or nothing, so callers need not check the payload again.
 */
import {
  type DeviceJobOp,
  DeviceJobView,
  PAUSE_REASONS,
  type PauseReason,
} from '@zenqo/contracts/devices/device-jobs.ts'
import { asList, asRecord, firstText, isRecord, type JsonRecord } from '../../../linkedin/parsing/json-values.ts'

/** The server's answer to a claim, or to the result of an op. */
export type DeviceJobAnswer =
  | { kind: 'gone'; status: number; error: string }
  | { kind: 'pause'; reason: PauseReason; until: string | null }
  | { kind: 'refused'; status: number; error: string; detail: JsonRecord }
  | { kind: 'done' }
  | { kind: 'ops'; ops: DeviceJobOp[]; job?: DeviceJobView }

export interface DeviceJobClaim {
  status: number
  answer: DeviceJobAnswer
  /**
   * Null for any status but 200, and when the view doesn't parse.
   */
  job: DeviceJobView | null
  body: JsonRecord
}

export interface ListedJob {
  job: DeviceJobView
  ops: DeviceJobOp[]
}

export function parseDeviceJobAnswer(status: number, payload: unknown): DeviceJobAnswer {
  const body = asRecord(payload)
  if (status !== 200) return parseRefusal(status, body)
  // An explicit pause is looked at before `done`, so a body with both pauses the job instead of
  // finishing it.
  if (isRecord(body.pause)) return pause(body.pause.reason, body.pause.until)
  if (body.done === true) return { kind: 'done' }
  const job = viewOf(body)
  if (job?.state === 'paused') return pause(job.stateReason, job.resumeAfter)
  // The list may be empty. The runner then rests the job rather than claiming it again at once.
  return { kind: 'ops', ops: opsOf(body), ...(job && { job }) }
}

export function parseDeviceJobClaim(status: number, payload: unknown): DeviceJobClaim {
  const body = asRecord(payload)
  return { status, answer: parseDeviceJobAnswer(status, body), job: status === 200 ? viewOf(body) : null, body }
}

export function parseListedJobs(payload: unknown): ListedJob[] {
  return asList(asRecord(payload).jobs)
    .map(asRecord)
    .flatMap(entry => {
      const job = viewOf(entry)
      // An entry without a readable job is left out, and the others are kept.
      return job ? [{ job, ops: opsOf(entry) }] : []
    })
}

function parseRefusal(status: number, body: JsonRecord): DeviceJobAnswer {
  const error = firstText(body.error)
  if (status === 410) return { kind: 'gone', status, error: error ?? 'gone' }
  if (status === 404 || status === 403) return { kind: 'gone', status, error: error ?? 'not_found' }
  if (status === 409 && error === 'claimed_elsewhere') return { kind: 'gone', status, error }
  if (status === 409 && error === 'paused') return pause(body.reason, body.until)
  // Any other status, such as 503, says nothing final about the job, so the runner keeps the
  // result and posts it again later.
  return { kind: 'refused', status, error: error ?? 'refused', detail: body }
}

const pause = (reason: unknown, until: unknown): DeviceJobAnswer => ({
  kind: 'pause',
  reason: PAUSE_REASONS.find(known => known === reason) ?? 'offline',
  until: firstText(until),
})

const viewOf = (body: JsonRecord) => DeviceJobView.safeParse(body.job).data ?? null
const opsOf = (body: JsonRecord) => asList(body.ops).filter(isRecord) as DeviceJobOp[]
