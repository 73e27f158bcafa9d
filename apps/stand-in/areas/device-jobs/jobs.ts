import { type DeviceJobOpResult, type DeviceJobView, isDeviceWide } from '@zenqo/contracts/devices/device-jobs.ts'
import { defineRecords } from '../../records/records.ts'
import { asText } from '../../sample/world/moments.ts'

export interface JobOp {
  /** As the device gets it, without its `seq`, which is its position from 1. */
  request: { op: string } & Record<string, unknown>
  delivered: DeviceJobOpResult | null
  /** How often the device posted it. */
  posts: number
}

export interface Job {
  id: string
  userId: string
  title: string
  kind: string
  priority: number
  /** Of its claim link. Without one, the first device that lists its jobs takes it. */
  token: string | null
  deviceId: string | null
  ops: JobOp[]
  /** When it was made, or when its last pause ends. */
  dueAt: number
  pauseReason: string | null
  pauseMs: number
  lastHeartbeatAt: number | null
  releaseReason: string | null
}

export const deviceJobs = defineRecords<Job>('device-jobs')

const OPS_A_PORTION = 3

export const newOp = (request: JobOp['request']): JobOp => ({ request, delivered: null, posts: 0 })

export function stateOf(job: Job, now: number) {
  if (job.releaseReason !== null) return 'released'
  if (job.ops.every(op => op.delivered)) return 'done'
  if (job.pauseReason !== null && now < job.dueAt) return 'paused'
  return job.deviceId === null ? 'queued' : 'claimed'
}

export const isOpen = (job: Job, now: number) => !['released', 'done'].includes(stateOf(job, now))

/** The job as a device sees it, with its next ops. */
export function portionOf(job: Job, now: number) {
  const state = stateOf(job, now)
  const isPaused = state === 'paused'
  const view: DeviceJobView = {
    id: job.id,
    title: job.title,
    kind: job.kind,
    quiet: false,
    priority: job.priority,
    state,
    stateReason: isPaused ? job.pauseReason : null,
    resumeAfter: isPaused ? asText(job.dueAt) : null,
  }
  const waiting = job.ops.flatMap(({ request, delivered }, index) =>
    delivered ? [] : [{ ...request, seq: index + 1 }],
  )
  return { job: view, ops: isPaused ? [] : waiting.slice(0, OPS_A_PORTION), ...(state === 'done' && { done: true }) }
}

/** Takes a result once. When LinkedIn blocked the device, the job pauses and the op is handed out again afterwards. */
export function takeResult(job: Job, op: JobOp, body: DeviceJobOpResult, now: number): void {
  op.posts += 1
  if (op.delivered || stateOf(job, now) === 'paused') return
  const { outcome, cursor } = body.result
  if (isDeviceWide(outcome)) {
    job.pauseReason = outcome
    job.dueAt = now + job.pauseMs
    return
  }
  op.delivered = body
  if (typeof cursor === 'string') job.ops.push(newOp({ ...op.request, cursor }))
}
