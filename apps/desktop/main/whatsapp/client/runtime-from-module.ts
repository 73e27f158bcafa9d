import type { Time } from '@zenqo/contracts/time.ts'
import type * as Baileys from 'baileys'
import { keepHistoryAnnouncements } from './history-announcements.ts'
import type { SocketEvents, WhatsAppRuntime, WhatsAppSocket } from './runtime.ts'
import { createVersionCache, WA_VERSION_FETCH_TIMEOUT_MS } from './version-cache.ts'

export function runtimeFromModule(client: typeof Baileys, time: Time): WhatsAppRuntime {
  const versions = createVersionCache({
    fetchVersion: () => client.fetchLatestWaWebVersion({ signal: AbortSignal.timeout(WA_VERSION_FETCH_TIMEOUT_MS) }),
    fallback: client.DEFAULT_CONNECTION_CONFIG.version,
    time,
  })
  return {
    auth: {
      createCredentials: client.initAuthCreds,
      replacer: client.BufferJSON.replacer,
      reviver: client.BufferJSON.reviver,
      // Not `create`, which would leave the key as base64 text.
      createAppStateSyncKey: stored => client.proto.Message.AppStateSyncKeyData.fromObject(stored),
    },
    socketFactory({ version, auth: { creds, keys }, logger }) {
      // The auth store only keeps what this client put into it.
      const auth = { creds, keys } as Baileys.AuthenticationState
      const socket = client.makeWASocket({
        version,
        auth,
        logger,
        printQRInTerminal: false,
        browser: client.Browsers.macOS('Chrome'),
        syncFullHistory: true,
        // By default the client asks for the full history and then drops it.
        shouldSyncHistoryMessage: () => true,
        generateHighQualityLinkPreview: false,
        markOnlineOnConnect: false,
      })
      const adapted = adaptSocket(socket)
      keepHistoryAnnouncements(client, socket, auth.creds, logger)
      return adapted
    },
    version: versions.get,
    invalidateVersion: versions.invalidate,
  }
}

const unchanged = <Payload>(payload: Payload) => payload

const ADAPTERS: { [Event in keyof SocketEvents]: (payload: Baileys.BaileysEventMap[Event]) => SocketEvents[Event] } = {
  'connection.update': ({ connection, qr, isNewLogin, lastDisconnect }) => {
    const error = lastDisconnect?.error
    return { connection, qr, isNewLogin, closeCode: error && 'output' in error ? error.output.statusCode : undefined }
  },
  'creds.update': unchanged,
  'messaging-history.set': unchanged,
  'messages.upsert': unchanged,
  'messages.update': unchanged,
  'messages.delete': unchanged,
  'messages.reaction': unchanged,
  'chats.upsert': unchanged,
  // The first synchronisation repeats old changes, on conditions that only the client's buffer can check. The history has
  // their outcome.
  'chats.update': updates => updates.filter(({ conditional }) => !conditional),
  'contacts.upsert': unchanged,
  'contacts.update': unchanged,
  'lid-mapping.update': unchanged,
  'groups.upsert': unchanged,
  'groups.update': unchanged,
  'group-participants.update': unchanged,
}

function adaptSocket(socket: Baileys.WASocket): WhatsAppSocket {
  // Keeps the client from buffering its events. It would discard them when the socket closes, though WhatsApp never
  // sends an acknowledged message again, and merge them: a message would get the time at which it was read.
  const { emit } = socket.ev
  socket.ev.emit = (event, payload) => {
    socket.ev.flush()
    return emit(event, payload)
  }
  // A history that is still being downloaded when the socket closes is reported after that.
  socket.ev.destroy = () => {}
  return {
    on: (event, listener) => socket.ev.on(event, payload => listener(ADAPTERS[event](payload))),
    isOpen: () => socket.ws.isOpen,
    requestPairingCode: phoneDigits => socket.requestPairingCode(phoneDigits),
    resyncAppState: collections => socket.resyncAppState(collections, false),
    fetchGroups: async () => Object.values(await socket.groupFetchAllParticipating()),
    logout: () => socket.logout(),
    end: () => socket.end(undefined),
  }
}
