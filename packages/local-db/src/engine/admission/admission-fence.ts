import { systemTime, type Time, type Timer } from '@zenqo/contracts/time.ts'
import { assertScope } from './account-scope.ts'
import {
  type Admission,
  admissionRemainingMs,
  isSameIdentity,
  MAX_LEASE_MS,
  requestStartOf,
  schemaEpoch,
} from './admission.ts'

export type AccessState = 'active' | RetiredState
/** Only "locked" can become "active" again. */
export type RetiredState = 'locked' | 'revoked' | 'replaced' | 'closed'

export class AdmissionFailure extends Error {
  override name = 'AdmissionFailure'
  readonly state: AccessState

  constructor(state: AccessState) {
    super('Application access requires a current session')
    this.state = state
  }
}

/**
 * Holds a window's lease on a workspace, and lets every step prove that access did not change while it ran:
 * `capture` before it, `assert` after each wait and as its last act.
 */
export class AdmissionFence {
  #admission: Admission
  #state: AccessState = 'active'
  /** Rises with every retirement, so that `assert` fails work that began before it. */
  #generation = 0
  #deadline: number
  #timer: Timer | null = null
  #cleanup: Promise<void> = Promise.resolve()
  readonly #invalidate: (state: RetiredState) => void | Promise<void>
  readonly #time: Time

  /** `invalidate` runs at every retirement; `settled` waits for the promise that it returns. */
  constructor(admission: Admission, invalidate: (state: RetiredState) => void | Promise<void>, time = systemTime) {
    assertUsable(admission)
    const now = time.monotonic()
    const remainingMs = admissionRemainingMs(admission, now)
    if (remainingMs <= 0) throw new AdmissionFailure('locked')
    this.#admission = admission
    this.#invalidate = invalidate
    this.#time = time
    this.#deadline = now + remainingMs
    this.#watchDeadline()
  }

  get admission() {
    return this.#admission
  }

  get accessState() {
    this.#checkExpiry()
    return this.#state
  }

  get epoch() {
    this.#checkExpiry()
    return this.#generation
  }

  /** Resolves once all that retirements have started is done; rejects when a part of it failed. */
  get settled() {
    return this.#cleanup
  }

  get remainingLeaseMs() {
    return Math.max(0, this.#deadline - this.#time.monotonic())
  }

  /** Taken just before a request whose answer may renew the lease. */
  requestStartedAt() {
    return this.#time.monotonic()
  }

  capture() {
    this.#checkExpiry()
    if (this.#state !== 'active') throw new AdmissionFailure(this.#state)
    return this.#generation
  }

  assert(stamp: number) {
    if (this.capture() !== stamp) throw new AdmissionFailure(this.#state)
  }

  /** `requestedAt`: when the request that brought the admission was sent, in monotonic milliseconds. */
  renew(admission: Admission, requestedAt = requestStartOf(admission) ?? this.#time.monotonic()) {
    assertUsable(admission)
    if (isFinal(this.#state)) throw new AdmissionFailure(this.#state)
    if (!isSameIdentity(admission, this.#admission)) {
      this.#retire('replaced')
      throw new AdmissionFailure('replaced')
    }
    this.#checkExpiry()
    if (admission.verifiedAt < this.#admission.verifiedAt) return
    const deadline = requestedAt + admission.expiresAt - admission.verifiedAt
    if (!(deadline > this.#time.monotonic() && Number.isFinite(deadline))) throw new AdmissionFailure('locked')
    this.#admission = admission
    this.#deadline = deadline
    this.#state = 'active'
    this.#watchDeadline()
  }

  /** Updates the access state for a refusal's code. */
  observeFailure(code: string) {
    if (code === 'membership_revoked') this.#retire('revoked')
    // The account may come back to this workspace, so its local rows and unsent changes stay.
    if (code === 'session_rejected' || code === 'admission_changed') this.#retire('replaced')
  }

  close() {
    this.#retire('closed')
  }

  #watchDeadline() {
    this.#timer?.cancel()
    this.#timer = this.#time.after(Math.max(1, Math.ceil(this.remainingLeaseMs)), () => this.#checkExpiry())
  }

  #checkExpiry() {
    if (this.#state === 'active' && this.#time.monotonic() >= this.#deadline) this.#retire('locked')
  }

  #retire(state: RetiredState) {
    if (this.#state === state || isFinal(this.#state)) return
    this.#timer?.cancel()
    this.#generation += 1
    this.#state = state
    const invalidated = (async () => this.#invalidate(state))()
    this.#cleanup = Promise.all([this.#cleanup, invalidated]).then(() => {})
    this.#cleanup.catch(() => {})
  }
}

/** Whether access has ended for good. */
export const isFinal = (state: AccessState) => state !== 'active' && state !== 'locked'

function assertUsable(admission: Admission) {
  assertScope(admission)
  const leaseMs = admission.expiresAt - admission.verifiedAt
  const usable =
    admission.sessionId !== '' &&
    admission.schemaEpoch === schemaEpoch &&
    Number.isFinite(admission.verifiedAt) &&
    leaseMs > 0 &&
    leaseMs <= MAX_LEASE_MS
  if (!usable) throw new AdmissionFailure('locked')
}
