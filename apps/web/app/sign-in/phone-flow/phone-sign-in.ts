import { phoneDigits } from '../phone-number/phone-number.ts'
import { errorMessage, type Message, message } from './messages.ts'
import type { InviteState, NumberAnswer, VerifyAnswer } from './sign-in-answers.ts'

export const CODE_LENGTH = 6
/** With the calling code. */
const MIN_PHONE_DIGITS = 4
/** How long after a code was sent another one can be asked for. */
export const RESEND_AFTER_MS = 30_000

export interface PhoneSignInState {
  /** "text": the user has to text the assistant first. "in" is the end. */
  step: 'number' | 'text' | 'code' | 'in'
  /** "link" gives a number to the account that is signed in. */
  mode: 'signin' | 'link'
  /** International. */
  phone: string
  /** The digits typed so far. */
  code: string
  /** A request is on its way. */
  busy: boolean
  message: Message | null
  /** When the last code was sent, or the user's text landed. */
  codeSentAt: number | null
  /** The latest known time, from which the countdowns are computed. */
  clock: number
  /** The user had to text before this code. */
  afterText: boolean
  claimId: string | null
  smsUrl: string | null
  /** The user has opened the text, and it has yet to land. */
  awaitingText: boolean
  /** No code is taken before then. */
  lockedUntil: number | null
  /** How the user got in. */
  inPath: 'code' | 'new' | 'linked' | 'provider' | 'welcome' | null
  inviteState: InviteState | null
  textQiro: string | null
}

export type PhoneSignInEvent =
  | { type: 'phone_changed'; value: string }
  | { type: 'number_submitted' }
  | { type: 'number_answered'; answer: NumberAnswer; now: number }
  | { type: 'claim_polled'; textLanded: boolean; now: number }
  /** The user has opened Messages. */
  | { type: 'text_tapped'; now: number }
  | { type: 'code_changed'; value: string }
  | { type: 'verify_answered'; answer: VerifyAnswer; now: number }
  | { type: 'resend_requested'; now: number }
  | { type: 'resend_answered'; answer: NumberAnswer; now: number }
  | { type: 'tick'; now: number }
  /** Back to the number. */
  | { type: 'change' }
  | { type: 'provider_failed' }
  | ({ type: 'state_read' } & ReadState)
  | { type: 'reset'; mode: PhoneSignInState['mode']; message?: Message | null }

interface ReadState {
  hasLiveBinding: boolean | 'signed_out'
  inviteState?: InviteState
  textQiro?: string | null
  numberRequired?: boolean
  welcome?: boolean
}

export const initialState = (
  mode: PhoneSignInState['mode'] = 'signin',
  firstMessage: Message | null = null,
): PhoneSignInState => ({
  step: 'number',
  mode,
  phone: '',
  code: '',
  busy: false,
  message: firstMessage,
  codeSentAt: null,
  clock: 0,
  afterText: false,
  claimId: null,
  smsUrl: null,
  awaitingText: false,
  lockedUntil: null,
  inPath: null,
  inviteState: null,
  textQiro: null,
})

/** An event that doesn't fit the state changes nothing: answers may come late. */
export function reduce(state: PhoneSignInState, event: PhoneSignInEvent): PhoneSignInState {
  switch (event.type) {
    case 'phone_changed': {
      if (state.busy) return state
      const isSame = phoneDigits(event.value) === phoneDigits(state.phone)
      const isLasting = state.message?.kind === 'rate_limited' || (state.message?.kind === 'locked' && isSame)
      return {
        ...state,
        phone: event.value,
        message: isLasting ? state.message : null,
        lockedUntil: isSame ? state.lockedUntil : null,
      }
    }
    case 'number_submitted':
      return canContinue(state) ? { ...state, busy: true, message: null } : state
    case 'number_answered':
      return state.step === 'number' ? numberAnswered(state, event.answer, event.now) : state
    case 'claim_polled':
      if (!event.textLanded) return state
      if (state.step === 'text') return enterCode(state, event.now, true)
      if (!state.awaitingText) return state
      return { ...state, awaitingText: false, codeSentAt: event.now, clock: event.now }
    case 'text_tapped':
      return state.step === 'text' ? { ...enterCode(state, event.now, true), awaitingText: true } : state
    case 'code_changed': {
      if (state.step !== 'code' || state.busy || state.lockedUntil !== null) return state
      const code = phoneDigits(event.value).slice(0, CODE_LENGTH)
      return { ...state, code, message: code === '' ? state.message : null, busy: code.length === CODE_LENGTH }
    }
    case 'verify_answered':
      return state.step === 'code' ? verifyAnswered(state, event.answer, event.now) : state
    case 'resend_requested': {
      if (!resendReady(state, event.now)) return state
      const asked = { ...state, message: null, clock: event.now }
      return resendKind(state) === 'messages' ? { ...asked, codeSentAt: event.now } : { ...asked, busy: true }
    }
    case 'resend_answered':
      return state.step === 'code' ? resendAnswered(state, event.answer, event.now) : state
    case 'tick':
      return tick(state, event.now)
    case 'change':
      return { ...initialState(state.mode), phone: state.phone, lockedUntil: state.lockedUntil, clock: state.clock }
    case 'provider_failed':
      return { ...state, busy: false, message: message('provider') }
    case 'state_read':
      return stateRead(state, event)
    case 'reset':
      return initialState(event.mode, event.message)
  }
}

const enterCode = (state: PhoneSignInState, now: number, afterText: boolean): PhoneSignInState => ({
  ...state,
  step: 'code',
  busy: false,
  code: '',
  message: lockMessage(state, now),
  codeSentAt: now,
  clock: now,
  afterText,
  awaitingText: false,
})

/** A lock outlasts a new code for the same number. A field that takes no digits has to say why. */
const lockMessage = ({ lockedUntil }: PhoneSignInState, now: number): Message | null =>
  lockedUntil !== null && now < lockedUntil
    ? errorMessage({ code: 'locked', retryAfterSeconds: (lockedUntil - now) / 1000 })
    : null

const enterText = (
  state: PhoneSignInState,
  { claimId, smsUrl }: Extract<NumberAnswer, { kind: 'text_qiro' }>,
): PhoneSignInState => ({
  ...state,
  step: 'text',
  busy: false,
  code: '',
  message: null,
  afterText: false,
  claimId,
  smsUrl,
  awaitingText: false,
})

/** Begins again for a user whose session is over. */
const sessionEnded = () => initialState('signin', message('signed_out'))

function numberAnswered(state: PhoneSignInState, answer: NumberAnswer, now: number): PhoneSignInState {
  if (answer.kind === 'code') return enterCode(state, now, false)
  if (answer.kind === 'text_qiro') return enterText(state, answer)
  if (answer.error.code === 'unauthorized') return { ...sessionEnded(), phone: state.phone }
  return refused(state, answer.error, now)
}

function resendAnswered(state: PhoneSignInState, answer: NumberAnswer, now: number): PhoneSignInState {
  if (answer.kind === 'code') return { ...state, busy: false, code: '', message: null, codeSentAt: now, clock: now }
  if (answer.kind === 'text_qiro') return enterText(state, answer)
  return answer.error.code === 'unauthorized' ? sessionEnded() : refused(state, answer.error, now)
}

function verifyAnswered(state: PhoneSignInState, answer: VerifyAnswer, now: number): PhoneSignInState {
  if (answer.kind === 'error') {
    if (answer.error.code === 'unauthorized') return sessionEnded()
    const next = { ...refused(state, answer.error, now), code: '' }
    return answer.error.code === 'expired' ? { ...next, codeSentAt: null } : next
  }
  if (answer.next === 'add_number') return initialState('link')
  const inPath = state.mode === 'link' ? 'linked' : state.afterText ? 'new' : 'code'
  const { inviteState, textQiro } = answer
  return { ...state, step: 'in', busy: false, message: null, inPath, inviteState, textQiro }
}

function refused(
  state: PhoneSignInState,
  error: Extract<NumberAnswer, { kind: 'error' }>['error'],
  now: number,
): PhoneSignInState {
  const lockedUntil = error.code === 'locked' ? now + error.retryAfterSeconds * 1000 : state.lockedUntil
  return { ...state, busy: false, message: errorMessage(error), lockedUntil }
}

function tick(state: PhoneSignInState, now: number): PhoneSignInState {
  const next = state.step === 'code' ? { ...state, clock: now } : state
  if (next.lockedUntil === null || now < next.lockedUntil) return next
  return { ...next, lockedUntil: null, message: next.message?.kind === 'locked' ? null : next.message }
}

/** The account's own state can lead past every step. */
function stateRead(state: PhoneSignInState, read: ReadState): PhoneSignInState {
  const { hasLiveBinding, inviteState = null, textQiro = null, numberRequired, welcome } = read
  if (hasLiveBinding === 'signed_out') return initialState('signin')
  if (!hasLiveBinding && numberRequired !== false && !welcome) return state
  const inPath = welcome && inviteState !== 'held' ? 'welcome' : 'provider'
  return { ...state, step: 'in', busy: false, inPath, inviteState, textQiro }
}

// What the screens read of a state.

export const canContinue = (state: PhoneSignInState): boolean =>
  state.step === 'number' && !state.busy && phoneDigits(state.phone).length >= MIN_PHONE_DIGITS

export const isLocked = (state: PhoneSignInState, now = state.clock): boolean =>
  state.lockedUntil !== null && now < state.lockedUntil

export const showProviders = ({ mode, busy, step, afterText }: PhoneSignInState): boolean =>
  mode === 'signin' && !busy && (step === 'number' || (step === 'code' && !afterText))

export const codeHasError = ({ message }: PhoneSignInState): boolean => message?.kind === 'wrong'

export const resendLeftMs = ({ codeSentAt, clock }: PhoneSignInState, now = clock): number =>
  codeSentAt === null ? 0 : Math.max(0, RESEND_AFTER_MS - (now - codeSentAt))

export const resendReady = (state: PhoneSignInState, now = state.clock): boolean =>
  state.step === 'code' && !state.busy && !isLocked(state, now) && resendLeftMs(state, now) === 0

/** "messages": the user has to text again. */
export const resendKind = ({ awaitingText, smsUrl }: PhoneSignInState): 'messages' | 'code' =>
  awaitingText && smsUrl !== null ? 'messages' : 'code'

/** Whether the user has waited in vain for a code. */
export const showNoOtp = (state: PhoneSignInState): boolean =>
  resendReady(state) &&
  state.codeSentAt !== null &&
  state.message === null &&
  state.code === '' &&
  state.lockedUntil === null

/** Whether the account waits for an invitation. */
export const showsHeld = ({ step, inviteState }: PhoneSignInState): boolean => step === 'in' && inviteState === 'held'

export const showsWelcome = (inPath: PhoneSignInState['inPath']): boolean =>
  inPath === 'new' || inPath === 'linked' || inPath === 'welcome'

/** "0:30" */
export function timerText(leftMs: number): string {
  const seconds = Math.ceil(Math.max(leftMs, 0) / 1000)
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}
