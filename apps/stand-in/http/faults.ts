import { setTimeout as sleep } from 'node:timers/promises'
import { z } from 'zod'
import { withStatus } from './responses.ts'

/** Something that goes wrong with requests on purpose. */
export type Fault = z.infer<typeof Fault>
export const Fault = z.object({
  /** How the paths begin that it concerns. */
  path: z.string().default('/api/'),
  /** Any by default. */
  method: z.string().exactOptional(),
  /** How many requests it concerns; all when absent. */
  times: z.number().exactOptional(),
  delayMs: z.number().exactOptional(),
  /** The connection breaks. */
  drops: z.boolean().exactOptional(),
  /** The request has its effect, and then the connection breaks. */
  losesResponse: z.boolean().exactOptional(),
  /** The connection breaks after so many events of a stream, while the work behind it goes on. */
  cutAfterEvents: z.number().exactOptional(),
  /** Takes the place of the real answer. */
  status: z.number().exactOptional(),
  /** These stand in that answer's body. */
  code: z.string().exactOptional(),
  reason: z.string().exactOptional(),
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
      const fault = faults.find(
        ({ path, times = 1, method = request.method }) =>
          times > 0 && method === request.method && pathname.startsWith(path),
      )
      if (!fault) return answer(request)
      if (fault.times !== undefined) fault.times -= 1
      const { delayMs = 0, drops, losesResponse, cutAfterEvents, status, code, reason, retryAfterS } = fault
      if (delayMs > 0) await sleep(delayMs)
      if (losesResponse) await (await answer(request)).body?.cancel()
      if (drops || losesResponse) return new Response(brokenBody())
      if (cutAfterEvents !== undefined) return cutAfter(cutAfterEvents, await answer(request))
      if (status === undefined) return answer(request)
      const headers = retryAfterS === undefined ? {} : { 'retry-after': String(retryAfterS) }
      return withStatus(status, Response.json({ code, reason }, { headers }))
    },
  }
}

const brokenBody = () => new ReadableStream({ start: controller => controller.error(new Error('dropped on purpose')) })

/** An event stream writes one event a chunk. */
function cutAfter(events: number, response: Response) {
  if (!response.body) return response
  let left = events
  const cutter = new TransformStream({
    async transform(chunk, controller) {
      if (left-- > 0) return controller.enqueue(chunk)
      // Lets the earlier events leave before the socket is destroyed.
      await sleep(50)
      controller.error(new Error('cut on purpose'))
    },
  })
  return new Response(response.body.pipeThrough(cutter), response)
}
