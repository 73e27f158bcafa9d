import { errorMessage } from '@zenqo/contracts/error-message.ts'
import { err, type Result } from '@zenqo/contracts/result.ts'
import { sleep, type Time } from '@zenqo/contracts/time.ts'
import { createSerialQueue } from '../../linkedin/serial-queue.ts'
import type { ServerCalls, ServerRefusal } from '../../server/server-calls.ts'
import type { Devlog } from '../../shell/development-log.ts'
import type { KeyValueStore } from '../../shell/storage/key-value-store.ts'
import { classifyReceiptFailure } from '../receipt-disposition.ts'
import {
  type CaptureClaim,
  CLAIM_STATE_KEY,
  type ClaimState,
  parseClaimState,
  type PendingClaim,
  settleClaim,
} from './claim-state.ts'

const CLAIM_PATHS: Record<CaptureClaim, string> = { armed: '/api/capture/arm', retired: '/api/capture/disarm' }
const FAST_POST_TIMEOUT_MS = 1500
const FAST_RETRY_DELAYS_MS = [150, 350]
const POLL_POST_TIMEOUT_MS = 20_000
const QUIT_POST_TIMEOUT_MS = 1200

/** Tells the server, durably and in order, whether this device is capturing. No operation rejects. */
export interface CaptureReceiptReporter {
  report(claim: CaptureClaim): Promise<void>
  /** Sends the claim that is still owed. */
  flush(): Promise<void>
  /** Retires an arm that would otherwise outlive the application. */
  drainForQuit(): Promise<void>
}

export function createCaptureReceiptReporter(deps: {
  callNative: ServerCalls['callNative']
  /** Runs a fleet poll, which is how the server comes to know this device. */
  register(): Promise<void>
  store: KeyValueStore
  time: Time
  devlog: Devlog
}): CaptureReceiptReporter {
  const { store, time, devlog } = deps
  const enqueue = createSerialQueue()
  let lastIssued = 0

  const readState = async () => parseClaimState(await store.get(CLAIM_STATE_KEY))
  const writeState = (state: ClaimState) => store.set(CLAIM_STATE_KEY, JSON.stringify(state))

  const issue = (claim: CaptureClaim) =>
    enqueue(async () => {
      const state = await readState()
      // Following the clock keeps the sequence growing even when the stored state is lost.
      lastIssued = Math.max(time.now(), lastIssued + 1, state.hwm + 1)
      const pending = { seq: lastIssued, claim }
      await writeState({ ...state, hwm: pending.seq, pending })
      return pending
    })

  function post({ claim, seq }: PendingClaim, timeoutMs: number): Promise<Result<unknown, ServerRefusal>> {
    return new Promise(resolve => {
      const timer = time.after(timeoutMs, () => resolve(err({ kind: 'transport', message: 'receipt post timed out' })))
      const call = { method: 'POST', body: JSON.stringify({ claimSeq: seq }) }
      void deps.callNative(CLAIM_PATHS[claim], call).then(resolve).finally(timer.cancel)
    })
  }

  /** Resolves with false when the claim is still owed. */
  async function attempt(pending: PendingClaim, timeoutMs: number, { mayRegister = true } = {}): Promise<boolean> {
    const answer = await post(pending, timeoutMs)
    const disposition = answer.ok ? null : classifyReceiptFailure(answer.error)
    if (disposition?.kind === 'pending') {
      if (disposition.register && mayRegister) await deps.register()
      return false
    }
    const verdict = disposition ? `${disposition.kind} — ${disposition.reason}` : `recorded (seq ${pending.seq})`
    devlog(`[receipt] ${pending.claim} ${verdict}`)
    await enqueue(async () => writeState(settleClaim(await readState(), pending, answer.ok)))
    return true
  }

  async function report(claim: CaptureClaim) {
    const pending = await issue(claim)
    if (await attempt(pending, FAST_POST_TIMEOUT_MS)) return
    for (const delayMs of FAST_RETRY_DELAYS_MS) {
      await sleep(time, delayMs)
      const isStillOwed = (await readState()).pending?.seq === pending.seq
      if (!isStillOwed || (await attempt(pending, FAST_POST_TIMEOUT_MS))) return
    }
    devlog(`[receipt] ${claim} still owed — the next fleet poll retries it`)
  }

  async function flush() {
    const { pending } = await readState()
    if (pending) await attempt(pending, POLL_POST_TIMEOUT_MS)
  }

  async function drainForQuit() {
    const { armOutstanding, pending } = await readState()
    if (!armOutstanding && pending?.claim !== 'armed') return
    // A fleet poll could hold the quit for minutes; the next start's poll sends what stays owed.
    await attempt(await issue('retired'), QUIT_POST_TIMEOUT_MS, { mayRegister: false })
  }

  const logFailure = (label: string) => (error: unknown) => devlog(`[receipt] ${label} threw: ${errorMessage(error)}`)
  return {
    report: claim => report(claim).catch(logFailure(claim)),
    flush: () => flush().catch(logFailure('flush')),
    drainForQuit: () => drainForQuit().catch(logFailure('quit-drain')),
  }
}
