import type { Stop, Time } from '@zenqo/contracts/time.ts'
import type { DesktopWhatsAppState } from '@zenqo/contracts/whatsapp/session-state.ts'
import { parseDesktopWhatsAppState, type WhatsAppBridge } from './host.ts'

/** Both count from the start of the attempt: until there is something to show, and until the phone is linked. */
const PREPARATION_MS = 30_000
const PAIRING_MS = 180_000

type PairingError = 'unavailable' | 'failed' | 'expired'
export type PairingView =
  | { kind: 'loading' | 'connecting' | 'connected' }
  | { kind: 'qr'; src: string }
  | { kind: 'error'; reason: PairingError }

function pairingViewFor({ state, error, qrDataUrl }: DesktopWhatsAppState): PairingView {
  if (state === 'connected') return { kind: 'connected' }
  if (error === 'qr_expired') return { kind: 'error', reason: 'expired' }
  if (error !== null || state === 'parked' || state === 'logged_out') return { kind: 'error', reason: 'failed' }
  if (qrDataUrl) return { kind: 'qr', src: qrDataUrl }
  return { kind: state === 'connecting' || state === 'reconnecting' ? 'connecting' : 'loading' }
}

/** Has the host pair, and reports each view until the phone is linked, the attempt fails, or it is stopped. */
export function startPairing(bridge: WhatsAppBridge, onView: (view: PairingView) => void, time: Time): Stop {
  let isLive = true
  // Until the host answers, what it pushes may describe an earlier pairing.
  let hasAnswered = false
  const preparation = time.after(PREPARATION_MS, () => show({ kind: 'error', reason: 'unavailable' }))
  const deadline = time.after(PAIRING_MS, () => show({ kind: 'error', reason: 'expired' }))
  const unsubscribe = bridge.onWhatsAppState(state => hasAnswered && apply(state))
  bridge.whatsappConnect().then(apply, () => apply(null))

  function apply(value: unknown) {
    hasAnswered = true
    const state = parseDesktopWhatsAppState(value)
    show(state ? pairingViewFor(state) : { kind: 'error', reason: 'unavailable' })
  }

  function show(view: PairingView) {
    if (!isLive) return
    if (view.kind !== 'loading') preparation.cancel()
    if (view.kind === 'connected' || view.kind === 'error') stop()
    onView(view)
  }

  function stop() {
    isLive = false
    preparation.cancel()
    deadline.cancel()
    unsubscribe()
  }
  return stop
}
