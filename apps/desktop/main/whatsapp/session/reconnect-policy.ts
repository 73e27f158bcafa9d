const PARKED_DELAY_MS = 30 * 60_000
const MAX_UNREACHABLE_DELAY_MS = 60_000

export interface ReconnectConfig {
  baseDelayMs: number
  maxAttempts: number
  refusedBeforeOpenPark: number
  parkedDelayMs: number
  jitter(delayMs: number): number
}

export const DEFAULT_RECONNECT_CONFIG: ReconnectConfig = {
  baseDelayMs: 1000,
  maxAttempts: 10,
  refusedBeforeOpenPark: 5,
  parkedDelayMs: PARKED_DELAY_MS,
  jitter: delayMs => Math.round(delayMs * (0.85 + 0.3 * Math.random())),
}

/** Counts since the last connection that held. */
interface ReconnectState {
  attempts: number
  refusedBeforeOpen: number
  unreachable: number
}
export const FRESH_RECONNECT_STATE: ReconnectState = { attempts: 0, refusedBeforeOpen: 0, unreachable: 0 }

interface CloseSignal {
  loggedOut: boolean
  /** The network failed, and not WhatsApp. */
  isUnreachable: boolean
  /** The socket that closed had been open. */
  everOpened: boolean
  isPaired: boolean
  /** A QR code has arrived in this session. */
  pairDeviceReceived: boolean
}

type ReconnectDecision =
  | { kind: 'reset_unpaired' }
  | { kind: 'park_terminal'; reason: 'qr_expired_unscanned' | 'refused_before_open'; next: ReconnectState }
  | { kind: 'park'; reason: 'refused_before_open' | 'max_attempts'; delayMs: number; next: ReconnectState }
  | { kind: 'retry'; delayMs: number; next: ReconnectState }

export function nextReconnect(state: ReconnectState, signal: CloseSignal, config: ReconnectConfig): ReconnectDecision {
  const next = {
    ...state,
    attempts: state.attempts + 1,
    refusedBeforeOpen: signal.everOpened ? 0 : state.refusedBeforeOpen + 1,
  }
  // Before the logout test: a 401 for a device that was never linked ends the pairing.
  if (!signal.isPaired && !signal.everOpened) {
    return {
      kind: 'park_terminal',
      reason: signal.pairDeviceReceived ? 'qr_expired_unscanned' : 'refused_before_open',
      next,
    }
  }
  if (signal.loggedOut) return { kind: 'reset_unpaired' }
  if (signal.isPaired && signal.isUnreachable) {
    const delayMs = Math.min(config.baseDelayMs * 2 ** state.unreachable, MAX_UNREACHABLE_DELAY_MS)
    return { kind: 'retry', delayMs: config.jitter(delayMs), next: { ...state, unreachable: state.unreachable + 1 } }
  }
  if (!signal.everOpened && next.refusedBeforeOpen >= config.refusedBeforeOpenPark) {
    return { kind: 'park', reason: 'refused_before_open', delayMs: config.jitter(config.parkedDelayMs), next }
  }
  if (next.attempts >= config.maxAttempts) {
    return { kind: 'park', reason: 'max_attempts', delayMs: config.jitter(config.parkedDelayMs), next }
  }
  return { kind: 'retry', delayMs: config.jitter(config.baseDelayMs * 2 ** state.attempts), next }
}
