import type { Time, Timer } from '@zenqo/contracts/time.ts'
import type { Operation } from '@zenqo/contracts/whatsapp/operations.ts'
import type { DeviceSessionState, PairingCodeResult } from '@zenqo/contracts/whatsapp/session-state.ts'
import type { AuthStore } from '../auth/auth-store.ts'
import { clearPairingCodePlaceholder } from '../auth/stored-login.ts'
import type { ConnectionUpdate, WhatsAppRuntime, WhatsAppSocket } from '../client/runtime.ts'
import type { WhatsAppLogger } from '../logger.ts'
import { createUnreadCounts, type UnreadCounts } from '../normalize/unread-counts.ts'
import { stripDevice } from '../normalize/values.ts'
import { waitAtMost } from '../wait-at-most.ts'
import { captureEvents } from './capture-events.ts'
import { startNameBackfill } from './name-backfill.ts'
import {
  DEFAULT_RECONNECT_CONFIG,
  FRESH_RECONNECT_STATE,
  nextReconnect,
  type ReconnectConfig,
} from './reconnect-policy.ts'

/** The close code with which WhatsApp logs a device out. */
const LOGGED_OUT_STATUS = 401
/** The client's close code for a lost line, and for a server that it can't reach. */
const UNREACHABLE_STATUS = 408
/** Another computer has logged in with the same login. */
const REPLACED_STATUS = 440
/** A connection that has held for so long makes up for the failures before it. */
const STEADY_AFTER_MS = 10_000
/** Two computers with the same login throw each other out. They must not log in every few seconds for that. */
const UNCONTESTED_AFTER_MS = 60_000
/** The host waits 3 s for a session before it quits. */
const SOCKET_END_TIMEOUT_MS = 2000
export const NOT_PAIRING: PairingCodeResult = { ok: false, error: 'not_pairing' }

export type PairingEndReason = 'qr_expired' | 'pairing_refused'

export interface WhatsAppSessionSnapshot {
  state: DeviceSessionState
  qr: string | null
  meJid: string | null
  lastConnectedAt: number | null
  lastCloseCode: number | null
  error: string | null
}

interface SessionDeps extends Omit<WhatsAppRuntime, 'auth'> {
  auth: AuthStore
  /** By chat. They outlast the session. */
  unread: Record<string, number>
  logger: WhatsAppLogger
  time: Time
  reconnectConfig?: ReconnectConfig | undefined
  /** The operations of one event, which can be none. Those of a history are only made as they are taken. */
  onOps(ops: Iterable<Operation>): void
  onChange(snapshot: WhatsAppSessionSnapshot): void
  onLoggedOut(): void
  onPairingEnded(reason: PairingEndReason): void
}

/** Drives the client for one pairing, one socket at a time. A stopped session never starts again. */
export class WhatsAppSession {
  readonly #deps: SessionDeps
  readonly #unread: UnreadCounts
  #snapshot: WhatsAppSessionSnapshot
  #socket: WhatsAppSocket | null = null
  /** Until the last socket has closed. */
  #ending: Promise<void> = Promise.resolve()
  /** Counts the calls of `openSocket`, so that one that was overtaken opens nothing. */
  #openings = 0
  #policy = FRESH_RECONNECT_STATE
  #everOpened = false
  /** By the monotonic clock. */
  #openedAt = Infinity
  #pairDeviceReceived = false
  #paused = false
  #stopped = false
  #stopping: Promise<void> | null = null
  #reconnectTimer: Timer | null = null
  #backfill: Timer | null = null
  /** Of the current socket. Asking again would invalidate the code that the user is typing. */
  #codeRequest: { phoneDigits: string; code: Promise<string> } | null = null

  constructor(deps: SessionDeps) {
    this.#deps = deps
    this.#unread = createUnreadCounts(deps.unread)
    const state = this.#openingState()
    this.#snapshot = { state, qr: null, meJid: null, lastConnectedAt: null, lastCloseCode: null, error: null }
  }

  snapshot = () => this.#snapshot
  isStopped = () => this.#stopped
  isWsAlive = () => this.#socket?.isOpen() ?? false

  start() {
    this.reconnectNow()
  }

  /** Parks without a socket until `resume`. */
  pause(error: string) {
    if (this.#isHalted()) return
    this.#paused = true
    this.#cancelReconnect()
    this.#teardownSocket()
    this.#update({ state: 'parked', qr: null, error })
  }

  resume() {
    if (!this.#paused) return
    this.#paused = false
    this.reconnectNow()
  }

  reconnectNow() {
    if (this.#isHalted()) return
    this.#cancelReconnect()
    this.#policy = FRESH_RECONNECT_STATE
    this.#update({ state: this.#openingState(), error: null })
    void this.#openSocket()
  }

  async requestPairingCode(phoneDigits: string): Promise<PairingCodeResult> {
    const { state, qr } = this.#snapshot
    if (!this.#socket || this.#isHalted() || state !== 'pairing' || qr === null) return NOT_PAIRING
    if (this.#codeRequest?.phoneDigits !== phoneDigits) {
      if (this.#deps.auth.isPaired()) return NOT_PAIRING
      this.#codeRequest = { phoneDigits, code: this.#socket.requestPairingCode(phoneDigits) }
    }
    const request = this.#codeRequest
    try {
      const code = await request.code
      return this.#codeRequest === request && this.#snapshot.state === 'pairing' ? { ok: true, code } : NOT_PAIRING
    } catch (err) {
      if (this.#codeRequest === request) this.#codeRequest = null
      this.#deps.logger.warn({ err }, 'whatsapp pairing code request failed')
      return { ok: false, error: 'request_failed' }
    }
  }

  /** Unlinks this device if the session is connected, and stops in any case. */
  async logout(timeoutMs: number) {
    const { time, logger } = this.#deps
    this.#stopped = true
    this.#cancelReconnect()
    if (this.#socket && this.#snapshot.state === 'connected') {
      await waitAtMost(time, timeoutMs, this.#socket.logout()).catch(err =>
        logger.warn({ err }, 'whatsapp logout failed'),
      )
    }
    await this.stop()
  }

  /** Resolves once the last events are in, and the auth store has been saved and closed. */
  stop(): Promise<void> {
    this.#halt()
    return (this.#stopping ??= this.#close())
  }

  async #close() {
    const { auth, time } = this.#deps
    await Promise.all([auth.close(), waitAtMost(time, SOCKET_END_TIMEOUT_MS, this.#ending)])
  }

  async #openSocket() {
    const { auth, logger } = this.#deps
    const opening = ++this.#openings
    const isWanted = () => opening === this.#openings && !this.#isHalted()
    this.#teardownSocket()
    this.#everOpened = false
    try {
      await auth.saveNow().catch(err => logger.warn({ err }, 'whatsapp auth save before connect failed'))
      const version = await this.#deps.version()
      if (!isWanted()) return
      if (clearPairingCodePlaceholder(auth.state.creds)) auth.markDirty()
      this.#wire(this.#deps.socketFactory({ version, auth: auth.state, logger }))
    } catch (err) {
      logger.error({ err }, 'whatsapp socket construction failed')
      if (isWanted()) this.#decide(null)
    }
  }

  #wire(socket: WhatsAppSocket) {
    const { auth, time, onOps } = this.#deps
    this.#socket = socket
    socket.on('creds.update', auth.markDirty)
    socket.on('connection.update', update => {
      if (socket === this.#socket) this.#handleConnectionUpdate(update)
    })
    captureEvents(socket, { own: this.#own, unread: this.#unread, time, onOps })
  }

  /** Forgets the socket first, so that a close caused here never reaches the reconnect policy. */
  #teardownSocket() {
    const socket = this.#socket
    this.#socket = null
    this.#codeRequest = null
    // A socket that fails to end is already unusable.
    if (socket) this.#ending = socket.end().catch(() => {})
  }

  #handleConnectionUpdate({ qr, isNewLogin, connection, closeCode }: ConnectionUpdate) {
    const { auth, time, logger, onOps } = this.#deps
    if (qr) {
      this.#pairDeviceReceived = true
      this.#update({ state: 'pairing', qr, error: null })
    }
    if (isNewLogin) {
      this.#codeRequest = null
      auth.markDirty()
      this.#update({ state: 'connecting', qr: null })
    }
    if (connection === 'open') {
      this.#everOpened = true
      this.#openedAt = time.monotonic()
      const meJid = this.#own().jid
      this.#update({
        state: 'connected',
        qr: null,
        error: null,
        meJid,
        lastConnectedAt: time.now(),
        lastCloseCode: null,
      })
      const connectedSocket = () => (!this.#stopped && this.#snapshot.state === 'connected' ? this.#socket : null)
      this.#backfill ??= startNameBackfill({ connectedSocket, time, logger, onOps })
    }
    if (connection === 'close') {
      this.#update({ qr: null, lastCloseCode: closeCode ?? null })
      if (!this.#isHalted()) this.#decide(closeCode ?? null)
    }
  }

  #decide(closeCode: number | null) {
    const { auth, time, reconnectConfig = DEFAULT_RECONNECT_CONFIG } = this.#deps
    const signal = {
      loggedOut: closeCode === LOGGED_OUT_STATUS,
      isUnreachable: closeCode === UNREACHABLE_STATUS,
      everOpened: this.#everOpened,
      isPaired: auth.isPaired(),
      pairDeviceReceived: this.#pairDeviceReceived,
    }
    const steadyAfterMs = closeCode === REPLACED_STATUS ? UNCONTESTED_AFTER_MS : STEADY_AFTER_MS
    if (time.monotonic() - this.#openedAt >= steadyAfterMs) this.#policy = FRESH_RECONNECT_STATE
    this.#openedAt = Infinity
    const decision = nextReconnect(this.#policy, signal, reconnectConfig)
    if (decision.kind === 'reset_unpaired') {
      this.#halt()
      this.#update({ state: 'logged_out', qr: null, error: null })
      return this.#deps.onLoggedOut()
    }
    this.#policy = decision.next
    if (decision.kind === 'park_terminal') {
      const reason = decision.reason === 'qr_expired_unscanned' ? 'qr_expired' : 'pairing_refused'
      this.#halt()
      this.#update({ state: 'unpaired', qr: null, error: reason })
      return this.#deps.onPairingEnded(reason)
    }
    // WhatsApp refuses outdated versions, which may be why every socket closes.
    if (decision.kind === 'park') this.#deps.invalidateVersion()
    this.#update({ state: decision.kind === 'park' ? 'parked' : 'reconnecting', qr: null })
    this.#reconnectTimer ??= time.after(decision.delayMs, () => {
      this.#reconnectTimer = null
      void this.#openSocket()
    })
  }

  #halt() {
    this.#stopped = true
    this.#cancelReconnect()
    this.#backfill?.cancel()
    this.#teardownSocket()
  }

  #cancelReconnect() {
    this.#reconnectTimer?.cancel()
    this.#reconnectTimer = null
  }

  #update(change: Partial<WhatsAppSessionSnapshot>) {
    this.#snapshot = { ...this.#snapshot, ...change }
    this.#deps.onChange(this.#snapshot)
  }

  #isHalted = () => this.#stopped || this.#paused
  #openingState = (): DeviceSessionState => (this.#deps.auth.isPaired() ? 'connecting' : 'pairing')

  #own = () => {
    const { me } = this.#deps.auth.state.creds
    return { jid: stripDevice(me?.id), lid: stripDevice(me?.lid) }
  }
}
