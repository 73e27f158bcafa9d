import type { Page } from 'playwright-core'

const FRAME_US = 1_000_000 / 60

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** Microseconds. */
  ts: number
  dur?: number
  /** Microseconds of work, without the time in which others had the processor. */
  tdur?: number
  args?: { name?: string }
}

/** How many milliseconds the page's thread works in each frame of the display while `run` runs. */
export async function workPerFrame(page: Page, run: () => Promise<void>): Promise<number[]> {
  const browser = page.context().browser()!
  await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline', '__metadata'] })
  const startedAt = performance.now()
  await run()
  const frames = Math.floor(((performance.now() - startedAt) * 1000) / FRAME_US)
  const trace = await browser.stopTracing()

  const { traceEvents } = JSON.parse(trace.toString()) as { traceEvents: TraceEvent[] }
  const tasks = busiest(traceEvents, 'CrRendererMain')
  const start = Math.min(...tasks.map(task => task.ts))
  const work = Array.from({ length: frames }, () => 0)
  for (const { ts, dur = 0, tdur = dur } of tasks) {
    const frame = Math.floor((ts - start) / FRAME_US)
    if (frame < frames) work[frame]! += tdur / 1000
  }
  return work
}

/** The tasks of the busiest thread of that name: the browser keeps a spare page ready, which does nothing. */
function busiest(events: readonly TraceEvent[], thread: string): TraceEvent[] {
  const threads = events.filter(({ name, args }) => name === 'thread_name' && args?.name === thread)
  const tasks = threads.map(({ pid, tid }) =>
    events.filter(event => event.name === 'RunTask' && event.pid === pid && event.tid === tid),
  )
  return tasks.sort((a, b) => b.length - a.length)[0] ?? []
}

/** The value that `share` of all values don't exceed. */
export function percentile(values: readonly number[], share: number): number {
  return [...values].sort((a, b) => a - b)[Math.ceil(values.length * share) - 1] ?? Number.NaN
}
