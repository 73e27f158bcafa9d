import type { FleetPollRequest } from '@zenqo/contracts/devices/fleet.ts'
import { freeObject } from '@zenqo/contracts/fields.ts'
import { z } from 'zod'
import { type FleetJobOutcome, runFleetLane } from '../../linkedin/fleet/fleet-lane.ts'
import type { CaptureReceiptReporter } from '../arming/receipt-reporter.ts'
import type { LinkedInConnection } from '../connect/connection.ts'
import type { DaemonContext } from '../context.ts'
import type { ReadinessMonitor } from '../readiness/monitor.ts'
import type { ReadinessReporter } from '../readiness/reporter.ts'
import type { SignInRecord } from '../sign-in-record/sign-in-record.ts'
import { describeDevice } from './fleet-device.ts'
import { createFleetJobs } from './fleet-job.ts'

export const FLEET_POLL_PATH = '/api/extension/v1/fleet/poll'
const REJECTED_RETRY_MS = 900_000

/** Laxer than `FleetPollResponse`: a job of a newer kind is turned down, and must not fail the heartbeat. */
const PollAnswer = z.object({
  linkedinAccessAllowed: z.boolean().catch(true),
  next: z
    .object({ jobId: z.string(), kind: z.string(), payload: freeObject.catch({}) })
    .nullable()
    .catch(null),
  sync: z.unknown().optional(),
})

/** This device's heartbeat, and its way to the jobs and the sync work that the server has for it. */
interface FleetPoll {
  run(signal: AbortSignal): Promise<void>
  /** Pauses the polls until there is a new credential, or for a quarter of an hour. */
  noteRefusal(): void
  noteNewCredential(): void
}

interface FleetPollDeps {
  engineVersion: string
  readiness: ReadinessMonitor
  reporter: ReadinessReporter
  connection: LinkedInConnection
  receipts: CaptureReceiptReporter
  signInRecord: SignInRecord
  /** Never rejects. */
  actOnSync(sync: unknown): Promise<void>
}

export function createFleetPoll(context: DaemonContext, deps: FleetPollDeps): FleetPoll {
  const { account, status, time, devlog } = context
  const { readiness, connection } = deps
  let pausedUntil = 0
  /** When the report of a job is lost, the server hands that job out again, and it must not be read again. */
  let last: { jobId: string; outcome: FleetJobOutcome } | null = null

  const mayClaim = () => account.token() !== null && !['needs-reconnect', 'connecting'].includes(status.get().state)

  async function pollWithAccessCheck(body: FleetPollRequest) {
    const token = account.token()
    const intent = connection.intentGeneration()
    const call = { method: 'POST', body: JSON.stringify(body) }
    const answer = PollAnswer.parse(await account.server().call(FLEET_POLL_PATH, call))
    deps.reporter.noteSuccessfulPoll(body.device.linkedinSessionReady ?? null)
    status.setAccountConnection('ok')

    // The refusal may predate a reconnect or a sign-in that the user has begun since.
    const isCurrent = token === account.token() && intent === connection.intentGeneration()
    if (answer.linkedinAccessAllowed || !isCurrent || connection.isConnecting()) return answer
    await connection.disconnect()
    return { ...answer, next: null }
  }

  async function run(signal: AbortSignal) {
    const firstReadiness = await readiness.refresh()
    if (account.token() === null || time.monotonic() < pausedUntil) return
    await deps.receipts.flush()
    void deps.signInRecord.flush()

    let hasActed = false
    async function poll(body: FleetPollRequest) {
      const answer = await pollWithAccessCheck(body)
      // The server has the outcome. If it hands the same job out again, that is another attempt.
      if (body.result) last = null
      if (answer.linkedinAccessAllowed && !hasActed) {
        hasActed = true
        void deps.actOnSync(answer.sync)
      }
      return answer
    }

    if (!mayClaim()) {
      await poll({ device: await describeDevice(context, deps.engineVersion, firstReadiness), claim: false })
      return devlog(`[daemon] fleet heartbeat-only (linkedinSessionReady=${firstReadiness})`)
    }
    const runJob = createFleetJobs(context, signal)
    const { claimed, reported } = await runFleetLane({
      poll,
      async execute(job) {
        if (last?.jobId === job.jobId) return last.outcome
        const outcome = await runJob(job)
        if (outcome) last = { jobId: job.jobId, outcome }
        return outcome
      },
      log: devlog,
      async snapshot() {
        const device = await describeDevice(context, deps.engineVersion, await readiness.refresh())
        const isPaused = (await context.engine.throttlePause.leftMs()) > 0
        return { device, claim: mayClaim() && !isPaused && !signal.aborted }
      },
    })
    if (claimed > 0) devlog(`[daemon] fleet claimed=${claimed} reported=${reported}`)
  }

  return {
    run,
    noteRefusal() {
      pausedUntil = time.monotonic() + REJECTED_RETRY_MS
      status.setAccountConnection('rejected')
    },
    noteNewCredential() {
      pausedUntil = 0
    },
  }
}
