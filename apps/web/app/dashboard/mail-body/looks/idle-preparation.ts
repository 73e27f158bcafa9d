import type { Time } from '@zenqo/contracts/time.ts'
import type { RawMail, Scheme } from '../mail-look.ts'
import type { Steps } from './design-test.ts'
import type { ReadyCache } from './ready-cache.ts'

const IDLE_FALLBACK_MS = 60
const IDLE_FALLBACK_SLICE_MS = 8
const IDLE_RESERVE_MS = 2

type Slice = Pick<IdleDeadline, 'timeRemaining'>
export type WhenIdle = (run: (slice: Slice) => void) => void

/** The page's idle callback, or a timer where it has none. */
export const whenIdleIn =
  (time: Time): WhenIdle =>
  run => {
    if (typeof requestIdleCallback === 'function') return void requestIdleCallback(run)
    time.after(IDLE_FALLBACK_MS, () => {
      const end = time.monotonic() + IDLE_FALLBACK_SLICE_MS
      run({ timeRemaining: () => end - time.monotonic() })
    })
  }

/** Paints mails ahead of time, one after another, in the page's idle time. */
export function createIdlePreparation(cache: ReadyCache, whenIdle: WhenIdle) {
  let queue: { raw: RawMail; scheme: Scheme; host: Document }[] = []
  let running: Steps<void> | null = null
  let isScheduled = false

  function scheduleIdle() {
    if (isScheduled || (!running && queue.length === 0)) return
    isScheduled = true
    whenIdle(runIdle)
  }

  function runIdle(slice: Slice) {
    isScheduled = false
    try {
      while (slice.timeRemaining() > IDLE_RESERVE_MS) {
        if (!running) {
          const next = queue.shift()
          if (!next) return
          if (cache.peekReadyMail(next.raw, next.scheme, 'auto', false)) continue
          running = cache.prepareSteps(next.raw, next.scheme, next.host)
        }
        if (running.next().done) running = null
      }
    } finally {
      // Also when preparing a mail throws, which must not stall the others.
      scheduleIdle()
    }
  }

  return {
    /** Replaces the queue. A mail that is being prepared is finished first. */
    prepareMailsWhenIdle(mails: readonly RawMail[], scheme: Scheme, host: Document): void {
      queue = mails.map(raw => ({ raw, scheme, host }))
      scheduleIdle()
    },

    stopPreparingMails(): void {
      queue = []
      running?.return()
      running = null
    },
  }
}
