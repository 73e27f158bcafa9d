import type { FleetDevice, FleetJobResult, FleetPollRequest } from '@zenqo/contracts/devices/fleet.ts'
import { errorMessage } from '@zenqo/contracts/error-message.ts'

const MAX_JOBS_PER_FIRE = 25

/** Of any kind, so that one which this client does not know can be turned down. */
export interface FleetJob {
  jobId: string
  kind: string
  payload: Record<string, unknown>
}
export type FleetJobOutcome = Omit<FleetJobResult, 'jobId'>

/** Polls for jobs and runs them one by one. Each poll carries the result of the job before it. */
export async function runFleetLane(deps: {
  /** Taken before every poll, so that a session which a job has lost claims no further one. */
  snapshot(): Promise<{ device: FleetDevice; claim: boolean }>
  poll(body: FleetPollRequest): Promise<{ next: FleetJob | null }>
  /** Resolves with null when LinkedIn could not be asked yet. The server hands such a job out again. */
  execute(job: FleetJob): Promise<FleetJobOutcome | null>
  log(line: string): void
}): Promise<{ claimed: number; reported: number }> {
  const counts = { claimed: 0, reported: 0 }
  let result: FleetJobResult | undefined

  while (true) {
    const { device, claim: mayClaim } = await deps.snapshot()
    const isLive = mayClaim && device.linkedinSessionReady === true
    const claim = isLive && counts.claimed < MAX_JOBS_PER_FIRE
    const { next } = await deps.poll({ device, claim, ...(result && { result }) })
    if (result) counts.reported++
    if (!isLive) deps.log('[fleet] claims halted')
    if (!claim || !next) return counts

    counts.claimed++
    const outcome = await deps.execute(next).catch(error => {
      deps.log(`[fleet] execute ${next.kind} threw: ${errorMessage(error)}`)
      return { ok: false, errorCode: 'execute_error' }
    })
    if (!outcome) return counts
    result = { ...outcome, jobId: next.jobId }
  }
}
