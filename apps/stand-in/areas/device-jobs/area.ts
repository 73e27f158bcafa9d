import {
  DEVICE_JOB_PATH,
  DEVICE_JOBS_CAPABILITY,
  DeviceJobHeartbeat,
  DeviceJobOpResult,
  JOB_WAKE_PATH,
} from '@zenqo/contracts/devices/device-jobs.ts'
import { sleep } from '@zenqo/contracts/time.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { HttpError, noContent } from '../../http/responses.ts'
import { asText } from '../../sample/world/moments.ts'
import { defineArea } from '../area.ts'
import { controlRoutes } from './control.ts'
import { deviceJobs, isOpen, type Job, portionOf, takeResult } from './jobs.ts'

const WAKE_HOLD_MS = 25_000
const WAKE_CHECK_MS = 100

const Claim = z.object({
  token: z.string().optional(),
  jobId: z.string().optional(),
  capabilities: z.array(z.string()).refine(names => names.includes(DEVICE_JOBS_CAPABILITY)),
})

/** The LinkedIn reads that the server has for a device. */
export default defineArea(context => {
  const { device, owner, time } = context
  const jobs = context.records(deviceJobs)

  const jobsFor = (deviceId: string) =>
    jobs.values().filter(job => {
      const isOffered = job.deviceId === null && job.token === null && job.userId === owner.userId
      return (job.deviceId === deviceId || isOffered) && isOpen(job, time.now())
    })

  /** Any web site can open a claim link, so another user's job must look like none at all. */
  function usable(job: Job | undefined, deviceId: string): Job {
    if (job?.userId !== owner.userId) throw new HttpError(404, { error: 'not_found' })
    if (job.releaseReason !== null) throw new HttpError(410, { error: 'released' })
    if (job.deviceId !== null && job.deviceId !== deviceId) throw new HttpError(409, { error: 'claimed_elsewhere' })
    return job
  }

  function save(job: Job) {
    jobs.set(job.id, job)
    return portionOf(job, time.now())
  }

  return {
    ...controlRoutes(context),

    [`GET ${DEVICE_JOB_PATH}`]: device(({ deviceId }) =>
      Response.json({ jobs: jobsFor(deviceId).map(job => save({ ...job, deviceId })) }),
    ),

    [`POST ${DEVICE_JOB_PATH}/claim`]: device(async ({ request, deviceId }) => {
      const { token, jobId } = await readBody(request, Claim)
      const job = jobs.values().find(job => (token ? job.token === token : job.id === jobId && job.deviceId !== null))
      return Response.json(save({ ...usable(job, deviceId), deviceId }))
    }),

    [`POST ${DEVICE_JOB_PATH}/:id/ops/:seq`]: device(async ({ request, deviceId, parameters: { id = '', seq } }) => {
      const result = await readBody(request, DeviceJobOpResult)
      const job = usable(jobs.get(id), deviceId)
      const op = job.ops[Number(seq) - 1]
      if (!op) throw new HttpError(400, { error: 'unknown_op' })
      takeResult(job, op, result, time.now())
      return Response.json(save(job))
    }),

    [`POST ${DEVICE_JOB_PATH}/:id/heartbeat`]: device(async ({ request, deviceId, parameters: { id = '' } }) => {
      await readBody(request, DeviceJobHeartbeat)
      save({ ...usable(jobs.get(id), deviceId), lastHeartbeatAt: time.now() })
      return noContent()
    }),

    [`POST ${DEVICE_JOB_PATH}/:id/release`]: device(async ({ request, deviceId, parameters: { id = '' } }) => {
      const { reason } = await readBody(request, z.object({ reason: z.string() }))
      save({ ...usable(jobs.get(id), deviceId), releaseReason: reason })
      return noContent()
    }),

    [`GET ${JOB_WAKE_PATH}`]: device(async ({ request, url, deviceId }) => {
      const since = Date.parse(url.searchParams.get('since') ?? '') || 0
      const holdUntil = time.now() + WAKE_HOLD_MS
      for (;;) {
        // The current millisecond is left to the next request: a job could still be made in it.
        const at = time.now() - 1
        const wake = jobsFor(deviceId).some(({ dueAt }) => dueAt > since && dueAt <= at)
        if (wake || at >= holdUntil || request.signal.aborted) return Response.json({ wake, at: asText(at) })
        await sleep(time, WAKE_CHECK_MS, context.signal)
      }
    }),
  }
})
