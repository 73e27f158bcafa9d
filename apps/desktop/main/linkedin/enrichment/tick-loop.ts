import { type DelayRange, type PacingClock, randomDelay } from '../pacing/clock.ts'

// Enrichment runs in ticks: slices of work that end by a deadline, and that the scheduler starts again and again.

export const ENRICHMENT_TICK_DEADLINE_MS = 270_000

export type TickEnding =
  | { type: 'done' | 'deadline' }
  | { type: 'backoff'; ms: number }
  | { type: 'stopped'; reason: string }
export type BatchTickOutcome = TickEnding & { processed: number }

export const stopped = (reason: string): TickEnding => ({ type: 'stopped', reason })
export const backoff = (ms: number): TickEnding => ({ type: 'backoff', ms })

export interface TickPolicy extends DelayRange {
  deadlineMs: number
  /** A run spans ticks. */
  maxPerRun: number
  maxConsecutiveErrors: number
}

export type ErrorDecision = { type: 'stop' | 'continue' } | { type: 'backoff'; ms: number }

interface BatchTickConfig<Item> extends DelayRange {
  clock: PacingClock
  deadlineMs: number
  shouldCancel(): Promise<boolean>
  getNext(): Promise<Item | null>
  acquireBudget(item: Item): Promise<boolean>
  onBudgetDenied(item: Item): Promise<void>
  process(item: Item): Promise<{ skipSleep: boolean } | void>
  /** Counts the errors too, and says "stop" at its limit. */
  onError(error: unknown): Promise<ErrorDecision>
}

/** Takes item after item, with a random delay between them, until there is none or the deadline has passed. */
export async function runBatchInTick<Item>(config: BatchTickConfig<Item>): Promise<BatchTickOutcome> {
  const { clock } = config
  const deadline = clock.now() + config.deadlineMs
  let processed = 0

  async function decide(error: unknown, stopReason: string): Promise<TickEnding | 'sleep'> {
    const decision = await config.onError(error)
    if (decision.type === 'backoff') return decision
    return decision.type === 'stop' ? stopped(stopReason) : 'sleep'
  }

  async function step(): Promise<TickEnding | 'sleep' | 'next'> {
    if (await config.shouldCancel()) return stopped('cancelled')
    let item: Item | null
    try {
      item = await config.getNext()
    } catch (error) {
      return decide(error, 'getNext_error')
    }
    if (item === null) return { type: 'done' }
    if (!(await config.acquireBudget(item))) {
      await config.onBudgetDenied(item)
      return stopped('budget_exhausted')
    }
    try {
      const result = await config.process(item)
      processed++
      return result?.skipSleep ? 'next' : 'sleep'
    } catch (error) {
      return decide(error, 'process_error')
    }
  }

  while (clock.now() < deadline) {
    const result = await step()
    if (typeof result === 'object') return { ...result, processed }
    if (result === 'sleep' && clock.now() < deadline) await clock.sleep(randomDelay(clock, config))
  }
  return { type: 'deadline', processed }
}
