import type { Stop } from '@zenqo/contracts/time.ts'
import type { DesktopWhatsAppState } from '@zenqo/contracts/whatsapp/session-state.ts'
import { openAuthStore } from '../auth/auth-store.ts'
import type { WhatsAppRuntime } from '../client/runtime.ts'
import { stripDevice } from '../normalize/values.ts'
import type { Outbox } from '../outbox/outbox.ts'
import { WhatsAppSession, type PairingEndReason, type WhatsAppSessionSnapshot } from '../session/session.ts'
import type { WhatsAppHostDeps } from './host-deps.ts'
import { createIntake } from './intake.ts'
import type { Tasks } from './tasks.ts'

const OUTBOX_HIGH_WATER_BYTES = 128 * 2 ** 20
const OUTBOX_LOW_WATER_BYTES = 64 * 2 ** 20

/** What the page is shown while no session exists. */
export type IdleState = 'unpaired' | 'logged_out'

export type HostError =
  | 'not_signed_in'
  | 'device_identity_required'
  | 'other_device'
  | 'absent'
  | 'ownership_unconfirmed'
  | 'claim_failed'
  | 'keychain_unavailable'
  | 'unexpected'
  | PairingEndReason

/** A session and what the host keeps for it. Late results compare against the current link, and are dropped. */
export interface Link {
  session: WhatsAppSession
  userId: string
  pairingId: string
  /** From the stored login, until the session has opened. */
  storedJid: string | null
  qr: { text: string; dataUrl: string | null } | null
  statusKey: string | null
  isBackpressured: boolean
}

interface ActiveLinkDeps extends WhatsAppHostDeps {
  outbox: Outbox
  tasks: Tasks
  /** The session's state or own JID changed. */
  onStatusChange(): void
  onEnded(link: Link, reason: PairingEndReason | 'logged_out'): void
}

export type ActiveLink = ReturnType<typeof createActiveLink>

/** Holds the current link, feeds its captures to the outbox, and publishes the state that the page is shown. */
export function createActiveLink(deps: ActiveLinkDeps) {
  const { outbox, logger, time } = deps
  const { highWaterBytes = OUTBOX_HIGH_WATER_BYTES, lowWaterBytes = OUTBOX_LOW_WATER_BYTES } = deps
  const listeners = new Set<(state: DesktopWhatsAppState) => void>()
  let current: Link | null = null
  let idleState: IdleState = 'unpaired'
  let hostError: HostError | null = null
  let lastPushed = ''

  function computeState(): DesktopWhatsAppState {
    const snapshot = current?.session.snapshot()
    const connectedAt = snapshot?.lastConnectedAt ?? null
    return {
      state: snapshot?.state ?? idleState,
      qrDataUrl: current?.qr?.dataUrl ?? null,
      meJid: snapshot?.meJid ?? current?.storedJid ?? null,
      lastConnectedAt: connectedAt === null ? null : new Date(connectedAt).toISOString(),
      pendingBatches: outbox.pendingBatches(),
      error: hostError ?? snapshot?.error ?? null,
    }
  }

  function push() {
    const state = computeState()
    const text = JSON.stringify(state)
    if (text === lastPushed) return
    lastPushed = text
    for (const listener of listeners) listener(state)
  }

  function checkBackpressure() {
    if (!current) return
    const bytes = outbox.pendingBytes()
    if (!current.isBackpressured && bytes > highWaterBytes) {
      current.isBackpressured = true
      current.session.pause('outbox_full')
    } else if (current.isBackpressured && bytes < lowWaterBytes) {
      current.isBackpressured = false
      current.session.resume()
    }
  }

  const intake = createIntake({
    time,
    logger,
    append(pairingId, op) {
      try {
        outbox.append(pairingId, [op])
      } catch (err) {
        // The outbox keeps the operation, and the rest of the event must follow it.
        logger.error({ err }, 'whatsapp outbox flush failed')
      }
      checkBackpressure()
    },
  })

  function handleSnapshot(link: Link, { state, qr, meJid }: WhatsAppSessionSnapshot) {
    if (link !== current) return
    if (qr === null) link.qr = null
    else if (qr !== link.qr?.text) deps.tasks.track(renderQr(link, qr))
    const statusKey = `${state}|${meJid ?? ''}`
    if (statusKey !== link.statusKey) deps.onStatusChange()
    link.statusKey = statusKey
    push()
  }

  /** An image that is ready after its text was replaced goes into a record that is no longer shown. */
  async function renderQr(link: Link, text: string) {
    const qr: Link['qr'] = { text, dataUrl: null }
    link.qr = qr
    qr.dataUrl = await deps.renderQr(text)
    push()
  }

  return {
    current: () => current,
    /** The current link, unless its session has ended by itself and waits for its teardown. */
    running: () => (current?.session.isStopped() ? null : current),
    error: () => hostError,
    computeState,
    push,
    checkBackpressure,
    subscribe(listener: (state: DesktopWhatsAppState) => void): Stop {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    show(error: HostError | null, state = idleState) {
      hostError = error
      idleState = state
      push()
    },
    start(runtime: WhatsAppRuntime, userId: string, pairingId: string) {
      const onSaveError = (err: unknown) => logger.error({ err }, 'whatsapp auth save failed')
      const auth = openAuthStore({ vault: deps.vault, runtime: runtime.auth, userId, pairingId, time, onSaveError })
      const session = new WhatsAppSession({
        ...runtime,
        auth,
        unread: outbox.unreadOf(pairingId),
        logger,
        time,
        reconnectConfig: deps.reconnectConfig,
        onOps(ops) {
          if (link === current) intake.add(pairingId, ops)
        },
        onChange: snapshot => handleSnapshot(link, snapshot),
        onLoggedOut: () => deps.onEnded(link, 'logged_out'),
        onPairingEnded: reason => deps.onEnded(link, reason),
      })
      const storedJid = stripDevice(auth.state.creds.me?.id)
      const link: Link = { session, userId, pairingId, storedJid, qr: null, statusKey: null, isBackpressured: false }
      current = link
      idleState = 'unpaired'
      hostError = null
      session.start()
    },
    /** Resolves once all that was captured is in the outbox. */
    captured: intake.idle,
    /** From here on the link's callbacks are ignored. The caller has stopped its session. */
    detach() {
      current = null
    },
  }
}
