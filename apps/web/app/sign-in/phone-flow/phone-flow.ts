import { type Stop, systemTime, type Time, type Timer } from '@zenqo/contracts/time.ts'
import type { Message } from './messages.ts'
import {
  canContinue,
  initialState,
  resendReady,
  type PhoneSignInEvent,
  type PhoneSignInState,
  reduce,
  resendKind,
} from './phone-sign-in.ts'
import type { VerifyAnswer } from './sign-in-answers.ts'
import type { SignInApi, SignInClient } from './sign-in-api.ts'

const TICK_MS = 1000
export const POLL_MS = 2000

export interface PhoneFlowOptions {
  api: SignInApi
  client: SignInClient
  /** Default: "signin". */
  mode?: PhoneSignInState['mode']
  firstMessage?: Message | null
  /** Gets what the sign-in on this computer is completed with, as soon as there is one. */
  onNonce?: (nonce: string) => void
  time?: Time
}

/** The way from a phone number to a signed-in user, with what the server says on it. */
export interface PhoneFlow {
  getState(): PhoneSignInState
  /** Its clock runs, and the user's text is polled, only while there is a subscriber. */
  subscribe(listener: () => void): Stop
  setPhone(phone: string): void
  submitNumber(): Promise<void>
  /** The user has opened the text to the assistant. */
  textOpened(): void
  /** The last digit sends the code. */
  enterCode(text: string): Promise<void>
  /** Where the user has to text again, the control itself is the link for that. */
  resend(): Promise<void>
  /** Back to the number. */
  change(): void
  providerFailed(): void
  /** Goes on from what the server knows of the signed-in account. */
  readAccount(isWelcome: boolean): Promise<void>
}

export function createPhoneFlow(options: PhoneFlowOptions): PhoneFlow {
  const { api, client, mode, firstMessage, onNonce, time = systemTime } = options
  let state = initialState(mode, firstMessage)
  let ticking: Timer | null = null
  let polling: { claimId: string; timer: Timer } | null = null
  const listeners = new Set<() => void>()

  function dispatch(event: PhoneSignInEvent) {
    const next = reduce(state, event)
    if (next === state) return
    state = next
    updateTimers()
    for (const listener of listeners) listener()
  }

  function updateTimers() {
    const hasSubscribers = listeners.size > 0
    if (hasSubscribers && (state.step === 'code' || state.lockedUntil !== null)) {
      ticking ??= time.every(TICK_MS, () => dispatch({ type: 'tick', now: time.now() }))
    } else {
      ticking?.cancel()
      ticking = null
    }
    const isWaiting = state.step === 'text' || (state.step === 'code' && state.awaitingText)
    const claimId = hasSubscribers && isWaiting ? state.claimId : null
    if (claimId === (polling?.claimId ?? null)) return
    polling?.timer.cancel()
    polling = claimId === null ? null : { claimId, timer: poll(claimId) }
  }

  function poll(claimId: string): Timer {
    let isAsking = false
    return time.every(POLL_MS, async () => {
      if (isAsking) return
      isAsking = true
      const textLanded = await api.pollClaim(claimId)
      isAsking = false
      if (polling?.claimId === claimId) dispatch({ type: 'claim_polled', textLanded, now: time.now() })
    })
  }

  const sendNumber = () =>
    state.mode === 'link' ? api.addNumber(state.phone.trim(), client) : api.startNumber(state.phone.trim(), client)

  async function verifyOnDevice(phone: string, code: string): Promise<VerifyAnswer> {
    const answer = await api.verify(phone, code, client)
    const isIn = answer.kind === 'ok' && answer.next === 'in' && answer.inviteState === 'in'
    // Without a nonce the application can't go on from here.
    return client === 'mac' && isIn && answer.nonce === null ? { kind: 'error', error: { code: 'failed' } } : answer
  }

  return {
    getState: () => state,
    subscribe(listener) {
      listeners.add(listener)
      updateTimers()
      return () => {
        listeners.delete(listener)
        updateTimers()
      }
    },
    setPhone: value => dispatch({ type: 'phone_changed', value }),
    async submitNumber() {
      if (!canContinue(state)) return
      dispatch({ type: 'number_submitted' })
      const answer = await sendNumber()
      dispatch({ type: 'number_answered', answer, now: time.now() })
    },
    textOpened: () => dispatch({ type: 'text_tapped', now: time.now() }),
    async enterCode(text) {
      const wasBusy = state.busy
      dispatch({ type: 'code_changed', value: text })
      if (wasBusy || !state.busy) return
      const { code, phone, mode } = state
      const answer = await (mode === 'link'
        ? api.verifyAddNumber(phone.trim(), code)
        : verifyOnDevice(phone.trim(), code))
      // The user has gone back and given another number.
      if (state.phone !== phone) return
      if (answer.kind === 'ok' && answer.nonce !== null && client === 'mac') onNonce?.(answer.nonce)
      dispatch({ type: 'verify_answered', answer, now: time.now() })
    },
    async resend() {
      const now = time.now()
      if (!resendReady(state, now)) return
      const kind = resendKind(state)
      const { phone } = state
      dispatch({ type: 'resend_requested', now })
      if (kind !== 'code') return
      const answer = await sendNumber()
      if (state.phone === phone) dispatch({ type: 'resend_answered', answer, now: time.now() })
    },
    change: () => dispatch({ type: 'change' }),
    providerFailed: () => dispatch({ type: 'provider_failed' }),
    async readAccount(isWelcome) {
      const account = await api.readState()
      if (account === 'signed_out') dispatch({ type: 'state_read', hasLiveBinding: 'signed_out' })
      else if (account) dispatch({ type: 'state_read', ...account, welcome: isWelcome })
      else if (isWelcome) dispatch({ type: 'state_read', hasLiveBinding: false, welcome: true })
    },
  }
}
