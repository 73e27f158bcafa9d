import { randomBytes } from 'node:crypto'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import type { Routes } from '../../http/routes.ts'
import type { AreaContext } from '../area.ts'
import { deviceJobs, type Job, newOp, stateOf } from './jobs.ts'

const NewJob = z.object({
  ops: z.array(z.looseObject({ op: z.string() })).min(1),
  title: z.string().default('Read LinkedIn'),
  kind: z.string().default('linkedin.reads'),
  priority: z.number().default(50),
  /** The job waits until its link is opened. */
  link: z.boolean().default(false),
  /** The sample's owner by default. */
  userId: z.string().optional(),
  /** How long the job rests after LinkedIn blocked one of its ops. */
  pauseMs: z.number().default(60_000),
})
/** They are 94 characters in base64url. */
const TOKEN_BYTES = 70

/** Only the server makes device jobs, so this is how a test or a developer gets one. */
export function controlRoutes({ owner, records, time }: AreaContext): Routes {
  const jobs = records(deviceJobs)
  const describe = (job: Job) => ({
    ...job,
    state: stateOf(job, time.now()),
    link: job.token && `zenqo://jobs/claim?token=${job.token}`,
  })
  return {
    'POST /stand-in/device-jobs': async ({ request }) => {
      const { ops, link, userId = owner.userId, ...settings } = await readBody(request, NewJob)
      const job: Job = {
        ...settings,
        id: crypto.randomUUID(),
        userId,
        token: link ? randomBytes(TOKEN_BYTES).toString('base64url') : null,
        deviceId: null,
        ops: ops.map(newOp),
        dueAt: time.now(),
        pauseReason: null,
        lastHeartbeatAt: null,
        releaseReason: null,
      }
      jobs.set(job.id, job)
      return Response.json(describe(job))
    },
    'GET /stand-in/device-jobs': () => Response.json(jobs.values().map(describe)),
  }
}
