import type { DeviceJobOp } from '@zenqo/contracts/devices/device-jobs.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { z } from 'zod'
import { createSerialQueue } from '../../../linkedin/serial-queue.ts'
import type { KeyValueStore } from '../../../shell/storage/key-value-store.ts'
import { isRunnable, mergeJobs, type PendingResult, type QueuedDeviceJob, queueOrder } from './queued-job.ts'

const DEVICE_JOB_QUEUE_KEY = 'zenqo.jobs.v1'
const StoredQueue = z.object({ version: z.literal(1), jobs: z.array(z.custom<QueuedDeviceJob>()) })

export type DeviceJobQueue = ReturnType<typeof createDeviceJobQueue>

/** The jobs that this device holds. They survive a restart, with their pauses and undelivered results. */
export function createDeviceJobQueue(store: KeyValueStore, time: Pick<Time, 'now'>) {
  // A claim from a link can arrive during a tick, so each change reads the stored list again.
  const serially = createSerialQueue()

  async function list(): Promise<QueuedDeviceJob[]> {
    return (parseJsonAs(StoredQueue, await store.get(DEVICE_JOB_QUEUE_KEY))?.jobs ?? []).sort(queueOrder)
  }

  /** Replaces the job with this id, or removes it for null. Returns the job as it is stored now. */
  const change = (jobId: string, replace: (held: QueuedDeviceJob | undefined) => QueuedDeviceJob | null) =>
    serially(async () => {
      const held = await list()
      const job = replace(held.find(({ id }) => id === jobId))
      const jobs = [...held.filter(({ id }) => id !== jobId), ...(job ? [job] : [])]
      await store.set(DEVICE_JOB_QUEUE_KEY, JSON.stringify({ version: 1, jobs }))
      return job
    })

  const update = (jobId: string, changesOf: (held: QueuedDeviceJob) => Partial<QueuedDeviceJob>) =>
    change(jobId, held => (held ? { ...held, ...changesOf(held) } : null))

  return {
    list,
    next: async () => (await list()).find(job => isRunnable(job, time.now())) ?? null,
    enqueue: (job: QueuedDeviceJob) => change(job.id, held => (held ? mergeJobs(held, job) : job)),
    remove: (jobId: string) => change(jobId, () => null),
    checkpoint: (jobId: string, cursor: QueuedDeviceJob['cursor'], ops: DeviceJobOp[]) =>
      update(jobId, () => ({ cursor, ops })),
    /** Drops the job's ops, so that it asks the server again when it goes on. */
    pause: (jobId: string, reason: string, until: number | null) =>
      update(jobId, () => ({ pause: { reason, until }, ops: [] })),
    resume: (jobId: string) => update(jobId, () => ({ pause: null })),
    heartbeat: (jobId: string, at: number) => update(jobId, () => ({ lastHeartbeatAt: at })),
    stash: (jobId: string, pending: PendingResult) => update(jobId, () => ({ pending, unstarted: null })),
    /** The ops go in the same write as the result: after a crash the delivered op would otherwise run again. */
    delivered: (jobId: string) => update(jobId, () => ({ pending: null, ops: [] })),
    /** Counts a transient failure, and returns how many the op has had in a row. */
    async noteUnstarted(jobId: string, seq: number): Promise<number> {
      const job = await update(jobId, ({ unstarted }) => ({
        unstarted: { seq, attempts: unstarted?.seq === seq ? unstarted.attempts + 1 : 1 },
      }))
      return job?.unstarted?.attempts ?? 0
    },
  }
}
