import { setTimeout as sleep } from 'node:timers/promises'
import { z } from 'zod'
import { withStatus } from './responses.ts'

/** Something that goes wrong with requests on purpose. */
export type Fault = z.infer<typeof Fault>
export const Fault = z.object({
  /** How the paths begin that it concerns. */
  path: z.string().default('/api/'),
  /** How many requests it concerns; all when absent. */
  times: z.number().exactOptional(),
  delayMs: z.number().exactOptional(),
  /** The connection breaks. */
  drops: z.boolean().exactOptional(),
  /** Takes the place of the real answer. */
  status: z.number().exactOptional(),
  /** Stands in that answer's body. */
  code: z.string().exactOptional(),
  retryAfterS: z.number().exactOptional(),
})

type Answer = (request: Request) => Response | Promise<Response>

export interface Faults {
  /** They take the place of those before. */
  set(faults: readonly Fault[]): void
  /** Has the faults come before the real answers. */
  before(answer: Answer): Answer
}

export function createFaults(): Faults {
  let faults: Fault[] = []
  return {
    set(next) {
      faults = next.map(fault => ({ ...fault }))
    },
    before: answer => async request => {
      const { pathname } = new URL(request.url)
      const fault = faults.find(({ path, times = 1 }) => times > 0 && pathname.startsWith(path))
      if (!fault) return answer(request)
      if (fault.times !== undefined) fault.times -= 1
      const { delayMs = 0, drops, status, code, retryAfterS } = fault
      if (delayMs > 0) await sleep(delayMs)
      if (drops) return new Response(brokenBody())
      if (status === undefined) return answer(request)
      const headers = retryAfterS === undefined ? {} : { 'retry-after': String(retryAfterS) }
      return withStatus(status, Response.json(code === undefined ? {} : { code }, { headers }))
    },
  }
}

const brokenBody = () => new ReadableStream({ start: controller => controller.error(new Error('dropped on purpose')) })
