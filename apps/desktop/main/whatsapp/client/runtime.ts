import type { WhatsAppLogger } from '../logger.ts'
import type {
  ChatRecord,
  ContactRecord,
  GroupRecord,
  MessageChange,
  MessageDeletion,
  MessageRecord,
  ParticipantsChange,
  ReactionEntry,
} from '../normalize/payloads.ts'

// What the capture needs of a WhatsApp Web client. The real client and the scripted one both provide it.

export type WhatsAppVersion = [number, number, number]

/** The members of the client's credentials that the host reads. The client changes them in place. */
export interface Credentials {
  me?: { id: string; lid?: string } | undefined
  /** The signed account record, present once a link is complete. */
  account?: object | undefined
  /** Present while a link by phone code is under way. */
  pairingCode?: string | undefined
}

export interface AuthState {
  creds: Credentials
  keys: {
    get(type: string, ids: string[]): Record<string, unknown>
    /** By key type and id. A null value deletes the key. Resolves once the keys are stored. */
    set(data: Record<string, Record<string, unknown> | undefined>): Promise<void>
  }
}

export type JsonTransform = (key: string, value: unknown) => unknown

export interface AuthRuntime {
  createCredentials(): Credentials
  /** With `reviver`, the client's encoding of byte strings in JSON. */
  replacer: JsonTransform
  reviver: JsonTransform
  createAppStateSyncKey(stored: object): unknown
}

export interface ConnectionUpdate {
  connection?: 'connecting' | 'open' | 'close' | undefined
  qr?: string | undefined
  /** The phone accepted the link. */
  isNewLogin?: boolean | undefined
  closeCode?: number | undefined
}

export interface SocketEvents {
  'creds.update': unknown
  'connection.update': ConnectionUpdate
  'messaging-history.set': { chats: ChatRecord[]; contacts: ContactRecord[]; messages: MessageRecord[] }
  'messages.upsert': { messages: MessageRecord[] }
  'messages.update': MessageChange[]
  'messages.delete': MessageDeletion
  'messages.reaction': ReactionEntry[]
  'chats.upsert': ChatRecord[]
  'chats.update': ChatRecord[]
  'contacts.upsert': ContactRecord[]
  'contacts.update': ContactRecord[]
  'lid-mapping.update': { lid: string; pn: string }
  'groups.upsert': GroupRecord[]
  'groups.update': GroupRecord[]
  'group-participants.update': ParticipantsChange
}

/** WhatsApp's app-state collections, in the order in which they are resynchronised. */
export const APP_STATE_KEYS = [
  'regular_high',
  'critical_unblock_low',
  'critical_block',
  'regular_low',
  'regular',
] as const

export interface WhatsAppSocket {
  /** An ended socket can still report what it had received. */
  on<Event extends keyof SocketEvents>(event: Event, listener: (payload: SocketEvents[Event]) => void): void
  /** Whether the transport is open. */
  isOpen(): boolean
  requestPairingCode(phoneDigits: string): Promise<string>
  resyncAppState(collections: typeof APP_STATE_KEYS): Promise<void>
  fetchGroups(): Promise<GroupRecord[]>
  logout(): Promise<void>
  /** Resolves once the socket has closed. */
  end(): Promise<void>
}

export interface WhatsAppRuntime {
  auth: AuthRuntime
  socketFactory(options: { version: WhatsAppVersion; auth: AuthState; logger: WhatsAppLogger }): WhatsAppSocket
  version(): Promise<WhatsAppVersion>
  invalidateVersion(): void
}
