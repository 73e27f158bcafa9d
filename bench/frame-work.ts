import type { Locator, Page } from 'playwright-core'

const FRAME_US = 1_000_000 / 60
/** Scripts, and what follows from them. How long the browser then paints depends on the graphics card, so it doesn't count. */
const PAGE_WORK =
  /^(FunctionCall|EvaluateScript|EventDispatch|TimerFire|FireAnimationFrame|HandlePostMessage|RunMicrotasks|ParseHTML|UpdateLayoutTree|Layout|V8\.GC.*)$/

interface TraceEvent {
  name: string
  pid: number
  tid: number
  /** Microseconds. */
  ts: number
  dur?: number
  /** Microseconds of work, without the time in which others had the processor. */
  tdur?: number
  args?: { name?: string; data?: { type?: string; message?: string } }
}

/** How many milliseconds the page works in each frame of the display while `run` runs. */
export const workPerFrame = async (page: Page, run: () => Promise<void>) => (await recordFrames(page, run)).frames

/** The same, and the work of each task. */
export async function recordFrames(
  page: Page,
  run: () => Promise<void>,
): Promise<{ frames: number[]; tasks: number[] }> {
  let frames = 0
  const events = await trace(page, async () => {
    const startedAt = performance.now()
    await run()
    frames = Math.floor(((performance.now() - startedAt) * 1000) / FRAME_US)
  })
  const tasks = readTasks(busiest(events, 'CrRendererMain'))
  const work = Array.from({ length: frames }, () => 0)
  for (const { ts, workMs } of tasks) {
    const frame = Math.floor((ts - tasks[0]!.ts) / FRAME_US)
    if (frame < frames) work[frame]! += workMs
  }
  return { frames: work, tasks: tasks.map(({ workMs }) => workMs) }
}

/**
 * How many milliseconds the page works from a click on a link or a tab to the paint that shows it as chosen,
 * and its view with it.
 */
export async function workUntilPaint(control: Locator): Promise<number> {
  const page = control.page()
  await control.hover()
  const watch = await control.evaluateHandle(noteChoice)
  const events = await trace(page, async () => {
    await page.mouse.down()
    await page.mouse.up()
    await watch.evaluate(({ painted }) => painted)
  })
  const dispatch = events.find(({ name, args }) => name === 'EventDispatch' && args?.data?.type === 'click')
  const choice = events.find(({ name, args }) => name === 'TimeStamp' && args?.data?.message === 'chosen')
  if (!dispatch || !choice) throw new Error('The page heard no click')
  const ofPage = events.filter(({ pid, tid }) => pid === dispatch.pid && tid === dispatch.tid)
  const paints = ofPage.filter(({ name, ts }) => name === 'Paint' && ts >= choice.ts)
  const paintedAt = Math.min(...paints.map(({ ts }) => ts))
  const counted = readTasks(ofPage).filter(({ ts, dur = 0 }) => ts + dur >= dispatch.ts && ts <= paintedAt)
  return counted.reduce((sum, { workMs }) => sum + workMs, 0)
}

/** In the page. */
function noteChoice(control: Element) {
  const painted = new Promise((resolve, reject) => {
    new MutationObserver((_, observer) => {
      observer.disconnect()
      console.timeStamp('chosen')
      requestAnimationFrame(() => setTimeout(resolve))
    }).observe(control, { attributeFilter: ['aria-current', 'aria-selected'] })
    setTimeout(() => reject(new Error(`${control.textContent} was not chosen`)), 30_000)
  })
  painted.catch(() => {})
  return { painted }
}

/** The tasks of the page's thread, from where the page makes the mark "begin" until `run` is over, even for minutes. */
export async function workPerTask(page: Page, run: () => Promise<void>): Promise<{ atMs: number; workMs: number }[]> {
  const runToEnd = async () => {
    await run()
    await page.evaluate(() => void performance.mark('end'))
  }
  const events = await trace(page, runToEnd, 'blink.user_timing')
  const [begin, end] = ['begin', 'end'].map(mark => events.find(({ name }) => name === mark))
  if (!begin || !end) throw new Error('The record is not whole')
  return events
    .filter(({ name, pid, tid }) => name === 'RunTask' && pid === begin.pid && tid === begin.tid)
    .filter(({ ts }) => ts >= begin.ts && ts <= end.ts)
    .map(({ ts, dur = 0, tdur = dur }) => ({ atMs: (ts - begin.ts) / 1000, workMs: tdur / 1000 }))
}

/** `details`: what is recorded beside the tasks. */
async function trace(page: Page, run: () => Promise<void>, details = 'devtools.timeline'): Promise<TraceEvent[]> {
  const browser = page.context().browser()!
  await browser.startTracing(page, {
    categories: [details, 'disabled-by-default-devtools.timeline', '__metadata'],
  })
  await run()
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as { traceEvents: TraceEvent[] }
  return traceEvents
}

/** The events of the busiest thread of that name: the browser keeps a spare page ready, which does nothing. */
function busiest(events: readonly TraceEvent[], thread: string): TraceEvent[] {
  const threads = events.filter(({ name, args }) => name === 'thread_name' && args?.name === thread)
  const ofThreads = threads.map(({ pid, tid }) => events.filter(event => event.pid === pid && event.tid === tid))
  return ofThreads.sort((a, b) => b.length - a.length)[0] ?? []
}

/** A thread's tasks, with the page's work in each. */
function readTasks(events: readonly TraceEvent[]) {
  const ordered = events.toSorted((a, b) => a.ts - b.ts || (b.dur ?? 0) - (a.dur ?? 0))
  const tasks: (TraceEvent & { workMs: number })[] = []
  let countedUntil = 0
  for (const event of ordered) {
    const { name, ts, dur = 0, tdur = dur } = event
    if (name === 'RunTask') tasks.push({ ...event, workMs: 0 })
    // One event can be part of another.
    if (!PAGE_WORK.test(name) || ts < countedUntil || tasks.length === 0) continue
    tasks.at(-1)!.workMs += tdur / 1000
    countedUntil = ts + dur
  }
  return tasks
}
