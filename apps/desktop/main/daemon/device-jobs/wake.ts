import { JOB_WAKE_PATH } from '@zenqo/contracts/devices/device-jobs.ts'
import { errorMessage } from '@zenqo/contracts/error-message.ts'
import { sleep, type Time } from '@zenqo/contracts/time.ts'
import { asRecord, asText } from '../../linkedin/parsing/json-values.ts'
import type { Devlog } from '../../shell/development-log.ts'
import type { DeviceJobHttp } from './server/http.ts'

interface JobWakeDeps {
  http: DeviceJobHttp
  active(): boolean
  /** Identifies the current device credential. */
  credentialKey(): string | null
  knownAccountUrn(): string | null
  onWake(): void
  time: Time
  log: Devlog
}

interface Poll {
  /** The time of the server's last answer. */
  since: string | null
  failures: number
  signal: AbortSignal
}

const JOB_WAKE_IDLE_MS = 30_000
/** A server that answers sooner is not holding the request, and must not be asked in a tight loop. */
const JOB_WAKE_MIN_HOLD_MS = 5000
const JOB_WAKE_REFUSED_MS = 30 * 60_000
const RETRY_FIRST_MS = 5000
const RETRY_MAX_MS = 60_000
const REFUSALS = [401, 403, 409]

/** A long poll by which the server starts a job at once, without waiting for the next minute's tick. */
export function createJobWake(deps: JobWakeDeps) {
  const { time, log } = deps
  let controller: AbortController | null = null
  let refusal: { key: string | null; at: number } | null = null

  const isSilenced = () => refusal?.key === deps.credentialKey() && time.monotonic() - refusal.at < JOB_WAKE_REFUSED_MS

  /** Returns how long to wait before the next request. */
  async function request(poll: Poll): Promise<number> {
    const key = deps.credentialKey()
    const sentAt = time.monotonic()
    const { status, body } = await deps.http(wakePath(poll.since, deps.knownAccountUrn()), {
      method: 'GET',
      signal: poll.signal,
    })
    poll.signal.throwIfAborted()
    if (REFUSALS.includes(status)) {
      log(`[job-wake] refused status=${status}`)
      refusal = { key, at: time.monotonic() }
      poll.failures = 0
      poll.since = null
      return 0
    }
    if (status !== 200) throw new Error(`status=${status}`)

    const { wake, at } = asRecord(body)
    poll.failures = 0
    poll.since = Number.isNaN(Date.parse(asText(at))) ? null : asText(at)
    if (wake === true) deps.onWake()
    if (time.monotonic() - sentAt >= JOB_WAKE_MIN_HOLD_MS) return 0
    return wake === true ? JOB_WAKE_MIN_HOLD_MS : JOB_WAKE_IDLE_MS
  }

  async function nextDelayMs(poll: Poll): Promise<number> {
    if (!deps.active() || isSilenced()) {
      poll.since = null
      return JOB_WAKE_IDLE_MS
    }
    try {
      return await request(poll)
    } catch (error) {
      if (!poll.signal.aborted) log(`[job-wake] ${errorMessage(error)}`)
      const backoffMs = Math.min(RETRY_FIRST_MS * 2 ** poll.failures, RETRY_MAX_MS)
      poll.failures++
      return backoffMs
    }
  }

  async function loop(signal: AbortSignal) {
    const poll: Poll = { since: null, failures: 0, signal }
    while (!signal.aborted) {
      const delayMs = await nextDelayMs(poll)
      // It rejects only when the loop is stopped.
      if (delayMs > 0) await sleep(time, delayMs, signal).catch(() => {})
    }
  }

  return {
    start() {
      controller?.abort()
      controller = new AbortController()
      void loop(controller.signal)
    },
    stop: () => controller?.abort(),
  }
}

function wakePath(since: string | null, accountUrn: string | null): string {
  const query = new URLSearchParams({ ...(since && { since }), ...(accountUrn && { accountUrn }) })
  return query.size > 0 ? `${JOB_WAKE_PATH}?${query}` : JOB_WAKE_PATH
}

/** The scheduler drops a kick of a running job, so a wake during a run is replayed once at its end. */
export function createWakeKick({ isRunning, kick }: { isRunning(): boolean; kick(): void }) {
  let isKickOwed = false
  return {
    wake() {
      if (isRunning()) isKickOwed = true
      else kick()
    },
    completed() {
      if (!isKickOwed) return
      isKickOwed = false
      kick()
    },
  }
}
