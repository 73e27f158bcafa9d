import type { LinkedInReadiness } from '@zenqo/contracts/desktop/daemon-status.ts'
import type { Stop, Timer } from '@zenqo/contracts/time.ts'
import { type DaemonContext, FLEET_POLL } from '../context.ts'

const REPORT_MIN_GAP_MS = 5000

/** Readiness as a fleet poll carries it. */
export const fleetSessionReadyField = (readiness: LinkedInReadiness) =>
  readiness === 'unknown' ? null : readiness === 'ready'

/** Brings a change of readiness to the server within seconds, not at the next minute's poll. */
export interface ReadinessReporter {
  start(): Stop
  noteSuccessfulPoll(sent: boolean | null): void
}

export function createReadinessReporter({
  status,
  scheduler,
  time,
}: Pick<DaemonContext, 'status' | 'scheduler' | 'time'>): ReadinessReporter {
  let last: { sent: boolean | null; at: number } | null = null
  let timer: Timer | null = null

  /** Null when there is nothing to report. The first regular poll reports by itself. */
  function reportDelayMs(): number | null {
    if (!last || last.sent === fleetSessionReadyField(status.get().linkedinSessionReady)) return null
    // The scheduler would drop a kick during a poll.
    if (scheduler.isRunning(FLEET_POLL)) return REPORT_MIN_GAP_MS
    return Math.max(0, REPORT_MIN_GAP_MS - (time.monotonic() - last.at))
  }

  /** After two timers the regular poll carries the value. */
  function report(timersLeft = 2) {
    const delayMs = reportDelayMs()
    if (delayMs === 0) void scheduler.kick(FLEET_POLL)
    if (!delayMs || timersLeft === 0) return
    timer?.cancel()
    timer = time.after(delayMs, () => report(timersLeft - 1))
  }

  return {
    noteSuccessfulPoll: sent => void (last = { sent, at: time.monotonic() }),
    start() {
      const unsubscribe = status.subscribe(() => report())
      return () => {
        unsubscribe()
        timer?.cancel()
      }
    },
  }
}
