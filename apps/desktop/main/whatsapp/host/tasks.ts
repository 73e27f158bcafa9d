import type { WhatsAppLogger } from '../logger.ts'

export type Tasks = ReturnType<typeof createTasks>

/** The host's serial chain, and the background work that no caller waits for. */
export function createTasks(logger: WhatsAppLogger) {
  let chain: Promise<unknown> = Promise.resolve()
  const tracked = new Set<Promise<unknown>>()
  return {
    /** Runs the work once everything queued before it has settled. Queued work must never wait for this. */
    serial<Result>(work: () => Promise<Result>): Promise<Result> {
      const result = chain.then(work)
      chain = Promise.allSettled([result])
      return result
    },
    track(work: Promise<unknown>, failure = 'whatsapp background task failed') {
      const task = work.catch(err => logger.error({ err }, failure)).finally(() => tracked.delete(task))
      tracked.add(task)
    },
    async idle() {
      let awaited: Promise<unknown>
      do {
        awaited = chain
        await Promise.all([awaited, ...tracked])
      } while (awaited !== chain || tracked.size > 0)
    },
  }
}
