import type { AuthRejectionDelivery } from '@zenqo/contracts/desktop/sign-in.ts'
import type { Stop } from '@zenqo/contracts/time.ts'
import { closeLocalDbForSessionTeardown } from '@zenqo/local-db/window/departure/close-for-session-end.ts'
import { answerOtherWindows } from '../../session/ending/answer-other-windows.ts'
import { departureFences } from '../../session/ending/departure-fence.ts'
import { leaveForSignIn } from '../../session/ending/leave-for-sign-in.ts'
import { SIGN_OUT_KEY } from '../../session/ending/remove-user-data.ts'
import type { ShellAdmissionState } from '../../session/admission-state.ts'
import { watchAdmission } from '../admission/watch-admission.ts'
import type { PageHost } from '../page-host.ts'
import { followAdmission, type Gate, reconcileAuthRejection, settleAuthFailure } from './gate.ts'
import { receiveSignIns } from './receive-sign-ins.ts'

export interface ShellState {
  admission: ShellAdmissionState
  gate: Gate
}

/** Decides what the window shows: the dashboard, a sign-in, or that one was refused. */
export interface ShellGate {
  getState(): ShellState
  subscribe(listener: () => void): Stop
  /** From a refusal back to the sign-in. */
  retry(): void
  /** To call once a state is on screen: the host then forgets the refusal that it shows. */
  confirmShown(): void
  stop: Stop
}

/** `leave` loads the page again, with the sign-in. */
export function openShellGate(host: PageHost, leave = () => leaveForSignIn()): ShellGate {
  let state: ShellState = { admission: { kind: 'checking' }, gate: { kind: 'checking' } }
  /** The last refusal, until it has been seen or nobody needs to see it. */
  let refusal: AuthRejectionDelivery | null = null
  /** The server has ended the session whose dashboard was shown, and the page is about to load again. */
  let isEnding = false
  const listeners = new Set<() => void>()

  function subscribe(listener: () => void): Stop {
    listeners.add(listener)
    return () => listeners.delete(listener)
  }

  function change(next: Partial<ShellState>) {
    state = { ...state, ...next }
    if (refusal) state.gate = reconcileAuthRejection(state.gate, refusal.reason).gate
    for (const listener of listeners) listener()
  }

  const signedInUser = () =>
    new Promise<string | null>(resolve => {
      const resolveOnceKnown = () => {
        const { admission } = state
        if (admission.kind === 'checking') return
        stop()
        resolve(admission.kind === 'admitted' ? admission.context.userId : null)
      }
      const stop = subscribe(resolveOnceKnown)
      resolveOnceKnown()
    })

  async function duringFirstSignIn(work: Promise<void>) {
    change({ gate: { kind: 'authenticating' } })
    let hasFailed = true
    try {
      await work
      await admissions.refresh()
      hasFailed = state.admission.kind === 'unavailable'
    } finally {
      change({ gate: settleAuthFailure(state.gate, hasFailed) })
    }
  }

  const signIns = receiveSignIns(host, {
    signedInUser,
    duringFirstSignIn,
    onRefused(delivery) {
      refusal = delivery
      change({})
    },
  })
  const otherWindows = answerOtherWindows(leave)
  const admissions = watchAdmission(admission => {
    const wasVerified = isVerified(state.admission)
    const isSigningOut = departureFences.isHeld() || localStorage.getItem(SIGN_OUT_KEY) !== null
    const hasEnded = !isEnding && !isSigningOut && admission.kind === 'rejected' && state.admission.kind === 'admitted'
    isEnding ||= hasEnded
    // While the user leaves, the veil stays up until the page loads again.
    const isLeaving = isEnding || (admission.kind !== 'admitted' && departureFences.isHeld())
    change({ admission, gate: isLeaving ? { kind: 'checking' } : followAdmission(state.gate, admission.kind) })
    if (admission.kind === 'admitted') otherWindows.bind(admission.context)
    if (isVerified(admission) && !wasVerified) signIns.flow.repairAbsentCredential()
    // What modules still hold of this user must not be there for the next one.
    if (hasEnded) void closeLocalDbForSessionTeardown().finally(leave)
  })

  return {
    getState: () => state,
    subscribe,
    retry: () => change({ gate: { kind: 'login' } }),
    confirmShown() {
      if (!refusal || !reconcileAuthRejection(state.gate, refusal.reason).acknowledge) return
      host.ackAuthRejection(refusal.deliveryId).catch(() => {})
      refusal = null
    },
    stop() {
      signIns.stop()
      admissions.stop()
      otherWindows.stop()
    },
  }
}

const isVerified = (admission: ShellAdmissionState) => admission.kind === 'admitted' && admission.verified
