/*
 * Runs one op under a time limit and turns errors and overruns into transient outcomes. Two timers
 * work in sequence: the first aborts the signal, the second stops waiting for an op that has not
 * settled.
 */
import type { DeviceJobOp } from '@zenqo/contracts/devices/device-jobs.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { type DeviceJobOpOutcome, transient } from '../ops/outcome.ts'
import { sanitizedDeviceError } from '../ops/sanitized-error.ts'

const OP_START_TIMEOUT_MS = 120_000
const OP_ABORT_GRACE_MS = 1000
export const DEVICE_TIMEOUT = 'device_timeout'

export type ExecuteOp = (op: DeviceJobOp, signal: AbortSignal) => Promise<DeviceJobOpOutcome>

/** Never rejects. After the timeout only the op's own report of a timeout counts; a late result is dropped. */
export async function executeBounded(execute: ExecuteOp, op: DeviceJobOp, time: Time): Promise<DeviceJobOpOutcome> {
  const controller = new AbortController()
  const timeout = time.after(OP_START_TIMEOUT_MS, () =>
    controller.abort(new DOMException('Device job op timed out', 'TimeoutError')),
  )
  let giveUp: (outcome: DeviceJobOpOutcome) => void
  // The executor runs at once, so giveUp is set before the grace timer can call it.
  const givenUp = new Promise<DeviceJobOpOutcome>(resolve => (giveUp = resolve))
  // Fires at 121 seconds, one second after the abort, which leaves a cooperative op time to report
  // its own timeout.
  const grace = time.after(OP_START_TIMEOUT_MS + OP_ABORT_GRACE_MS, () => giveUp(transient(DEVICE_TIMEOUT)))

  // Caught here and not after the race, so an op that rejects after being given up on causes no
  // unhandled rejection.
  const running = execute(op, controller.signal).catch((error: unknown) => transient(sanitizedDeviceError(error)))
  const outcome = await Promise.race([running, givenUp])
  timeout.cancel()
  grace.cancel()
  const reportsTimeout = outcome.kind === 'transient' && outcome.code.startsWith(DEVICE_TIMEOUT)
  return controller.signal.aborted && !reportsTimeout ? transient(DEVICE_TIMEOUT) : outcome
}
