import { type DeviceJobOp, isDeviceWide, JOB_PRIORITY } from '@zenqo/contracts/devices/device-jobs.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { DeviceJobAnswer, DeviceJobClaim } from '../server/answers.ts'
import type { ClaimTarget, DeviceJobServerPort } from '../server/server-port.ts'
import type { DeviceJobQueue } from './queue.ts'
import { isQuiet, MIN_PAUSE_MS, pauseEndOf, type QueuedDeviceJob, queuedJob } from './queued-job.ts'

// Keeps the local queue in line with what the server says.

export interface QueueSyncDeps {
  queue: DeviceJobQueue
  server: DeviceJobServerPort
  time: Time
}

const HEARTBEAT_EVERY_MS = 60_000
export const REFUSED_RETRY_MS = 5 * 60_000

export async function claim(
  deps: QueueSyncDeps,
  target: ClaimTarget,
  priority: number = JOB_PRIORITY.claimed,
): Promise<DeviceJobClaim> {
  const claimed = await deps.server.claim(target)
  const { job: view, answer } = claimed
  if (!view || answer.kind === 'done' || answer.kind === 'gone') return claimed
  const job = queuedJob(view, answer.kind === 'ops' ? answer.ops : [], priority, deps.time.now())
  await deps.queue.enqueue(job)
  if (answer.kind === 'pause') await applyAnswer(deps, job, answer)
  return claimed
}

/** Rejects, and changes nothing, when the server's list cannot be read. */
export async function reconcile({ queue, server, time }: QueueSyncDeps): Promise<void> {
  // A job that is claimed from a link while the list is on its way is not in that list, and must stay.
  const heldBefore = await queue.list()
  const listed = await server.listClaimed()
  for (const { id } of heldBefore) if (!listed.some(({ job }) => job.id === id)) await queue.remove(id)

  const heldNow = await queue.list()
  const isDevicePaused = listed.some(({ job }) => job.state === 'paused' && isDeviceWide(job.stateReason))
  for (const { job: view, ops } of listed) {
    const held = heldNow.find(({ id }) => id === view.id)
    if (!held) {
      await queue.enqueue(queuedJob(view, ops, view.priority, time.now()))
      continue
    }
    if (held.priority < view.priority || held.quiet !== isQuiet(view)) {
      await queue.enqueue({ ...held, priority: view.priority, quiet: isQuiet(view) })
    }
    // Nothing else would ever end a pause that has no end, or one that was timed by a clock which was ahead.
    const { pause } = held
    const longestMs = pause?.reason === 'offline' ? REFUSED_RETRY_MS : MIN_PAUSE_MS
    const isEndless = pause && (pause.until === null || pause.until > time.now() + longestMs)
    if (isEndless && view.state !== 'paused' && !isDevicePaused) await queue.resume(held.id)
    if (held.ops.length === 0 && ops.length > 0) await queue.checkpoint(held.id, held.cursor, ops)
  }
}

/** `posted` is the op whose result the server answered; without one, the answer is to a claim. */
export async function applyAnswer(
  deps: QueueSyncDeps,
  job: QueuedDeviceJob,
  answer: DeviceJobAnswer,
  posted?: DeviceJobOp,
): Promise<void> {
  const { queue, time } = deps
  if (answer.kind === 'done' || answer.kind === 'gone') {
    await queue.remove(job.id)
  } else if (answer.kind === 'pause') {
    const jobs = isDeviceWide(answer.reason) ? await queue.list() : [job]
    for (const { id } of jobs) await queue.pause(id, answer.reason, pauseEndOf(answer.until, time.now()))
  } else if (answer.kind === 'refused' || (!posted && answer.ops.length === 0)) {
    await pauseOffline(deps, job.id)
  } else {
    const advanced = posted && { opsDone: job.cursor.opsDone + 1, lastSeq: posted.seq, lastPostedAt: time.now() }
    await queue.checkpoint(job.id, advanced ?? job.cursor, answer.ops)
  }
}

export const pauseOffline = ({ queue, time }: QueueSyncDeps, jobId: string) =>
  queue.pause(jobId, 'offline', time.now() + REFUSED_RETRY_MS)

export async function sendHeartbeats({ queue, server, time }: QueueSyncDeps): Promise<void> {
  const now = time.now()
  for (const [queuePosition, job] of (await queue.list()).entries()) {
    // A heartbeat from the future was sent before the clock was set back.
    const ageMs = now - (job.lastHeartbeatAt ?? -Infinity)
    if (ageMs >= 0 && ageMs < HEARTBEAT_EVERY_MS) continue
    try {
      await server.heartbeat(job.id, { queuePosition, state: job.pause ? 'paused' : 'queued' })
    } catch {
      // The server is out of reach; the other jobs' heartbeats wait for the next tick.
      return
    }
    await queue.heartbeat(job.id, now)
  }
}
