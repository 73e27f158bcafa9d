import type { DeviceJobOpResult, DeviceJobReceipt } from '@zenqo/contracts/devices/device-jobs.ts'
import type { Time } from '@zenqo/contracts/time.ts'

/**
 * A result to post, or a failure that is worth another attempt. After "held" LinkedIn was not asked, so that does not
 * count as an attempt. `isJobAlone`: the ops of other jobs may run.
 */
export type DeviceJobOpOutcome =
  | ({ kind: 'result' } & DeviceJobOpResult)
  | { kind: 'transient'; code: string }
  | { kind: 'held'; isJobAlone?: boolean }
export type OpResult = DeviceJobOpResult['result']

const MAX_DURATION_MS = 600_000

export const transient = (code: string): DeviceJobOpOutcome => ({ kind: 'transient', code })
export const HELD: DeviceJobOpOutcome = { kind: 'held' }
export const settled = (receipt: DeviceJobReceipt, result: OpResult): DeviceJobOpOutcome => ({
  kind: 'result',
  receipt,
  result,
})
export const failure = (code: string): OpResult => ({ outcome: 'failed', code })

export const SIGNED_OUT = settled({ classification: 'restricted' }, { outcome: 'signed_out' })

export const durationSince = (startedAt: number, time: Pick<Time, 'now'>) =>
  Math.min(Math.max(Math.round(time.now() - startedAt), 0), MAX_DURATION_MS)
