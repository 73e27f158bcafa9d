import { EventEmitter } from 'node:events'
import type { Credentials, SocketEvents, WhatsAppRuntime, WhatsAppSocket } from '../client/runtime.ts'

/** The close code with which WhatsApp asks a newly linked device to connect again. */
const RESTART_REQUIRED = 515
const PAIRING_CODE = 'ZENQ2026'

/** A socket without a network. A script plays WhatsApp's side, in the order in which the real client reports it. */
export interface ScriptedSocket extends WhatsAppSocket {
  creds: Credentials
  isEnded: boolean
  isLoggedOut: boolean
  emit<Event extends keyof SocketEvents>(event: Event, payload: SocketEvents[Event]): void
  showQr(text: string): void
  /** The phone accepts the link, after which WhatsApp closes the socket. */
  link(me: NonNullable<Credentials['me']>): void
  open(): void
  close(closeCode?: number): void
}

/** `onSocket` gets each new socket before the session listens to it. */
export function createScriptedRuntime(onSocket: (socket: ScriptedSocket) => void): WhatsAppRuntime {
  return {
    auth: {
      createCredentials: () => ({}),
      replacer: (_, value) => value,
      reviver: (_, value) => value,
      createAppStateSyncKey: stored => stored,
    },
    socketFactory({ auth }) {
      const socket = createScriptedSocket(auth.creds)
      onSocket(socket)
      return socket
    },
    version: async () => [2, 0, 0],
    invalidateVersion() {},
  }
}

function createScriptedSocket(creds: Credentials): ScriptedSocket {
  const events = new EventEmitter()
  let isOpen = false
  const socket: ScriptedSocket = {
    creds,
    isEnded: false,
    isLoggedOut: false,
    on: (event, listener) => void events.on(event, listener),
    emit: (event, payload) => void events.emit(event, payload),
    isOpen: () => isOpen,
    showQr: qr => socket.emit('connection.update', { qr }),
    link(me) {
      Object.assign(creds, { me, account: {} })
      socket.emit('creds.update', creds)
      socket.emit('connection.update', { isNewLogin: true })
      socket.close(RESTART_REQUIRED)
    },
    open() {
      isOpen = true
      socket.emit('connection.update', { connection: 'open' })
    },
    close(closeCode) {
      isOpen = false
      socket.emit('connection.update', { connection: 'close', closeCode })
    },
    async requestPairingCode(phoneDigits) {
      Object.assign(creds, { me: { id: `${phoneDigits}@s.whatsapp.net` }, pairingCode: PAIRING_CODE })
      socket.emit('creds.update', creds)
      return PAIRING_CODE
    },
    resyncAppState: async () => {},
    fetchGroups: async () => [],
    async logout() {
      socket.isLoggedOut = true
      socket.close(401)
    },
    async end() {
      socket.isEnded = true
      socket.close()
    },
  }
  return socket
}
