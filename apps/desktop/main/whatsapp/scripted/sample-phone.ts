/*
 * Plays a phone against the scripted runtime, driven by timers on the given clock. An unlinked
 * socket shows a QR code and later links itself, which closes it. The next socket with the linked
 * credentials opens, delivers the history once and then a live message. Only `owesHistory` is
 * shared between the sockets.
 */
import { randomUUID } from 'node:crypto'
import type { Time } from '@zenqo/contracts/time.ts'
import type { SocketEvents, WhatsAppRuntime } from '../client/runtime.ts'
import type { MessageRecord } from '../normalize/payloads.ts'
import { createScriptedRuntime, type ScriptedSocket } from './scripted-runtime.ts'

/** Long enough to look at the QR code, or to ask for a phone code. */
const SCAN_DELAY_MS = 12_000
const NETWORK_DELAY_MS = 300
const LIVE_MESSAGE_DELAY_MS = 2000

// Numbers from a range that is reserved for fiction.
const ME = { id: '46701740605:7@s.whatsapp.net', lid: '900000000000001:7@lid' }
const MAJA = { id: '46701740611@s.whatsapp.net', name: 'Maja Holm', notify: 'Maja' }
const OMAR = { id: '46701740612@s.whatsapp.net', name: 'Omar Haddad', notify: 'Omar' }
const GROUP = {
  id: '120363000000000001@g.us',
  subject: 'Founders’ breakfast',
  participants: [{ id: MAJA.id, admin: 'superadmin' }, { id: OMAR.id }],
}

/** Chat, sender (null for the user) and text, an hour apart. */
const HISTORY = [
  [MAJA.id, MAJA, 'Are you in town on Thursday?'],
  [MAJA.id, null, 'Yes! Lunch at twelve?'],
  [OMAR.id, OMAR, 'Thanks for the intro, we met this morning.'],
  [GROUP.id, MAJA, 'Next breakfast is at our office.'],
  [GROUP.id, OMAR, 'I’ll bring the cardamom buns.'],
] as const

/** For development: a made-up phone that scans the QR code by itself, sends its history, and a message at each connect. */
export function createSamplePhoneRuntime(time: Time): WhatsAppRuntime {
  // Lives outside the socket callback because linking and sending the history happen on different
  // sockets. Credentials that were linked before this runtime was created get no history.
  let owesHistory = false
  return createScriptedRuntime(socket => {
    // The timers are not cancelled when a socket ends, so each step checks for that when it comes
    // due.
    const later = (delayMs: number, step: () => void) => time.after(delayMs, () => socket.isEnded || step())
    // `link` sets the account. Asking for a pairing code sets only `me`, so such a socket still
    // counts as unlinked.
    if (!socket.creds.account) {
      owesHistory = true
      later(NETWORK_DELAY_MS, () => socket.showQr(`zenqo-sample-phone,${randomUUID()},${randomUUID()}`))
      later(SCAN_DELAY_MS, () => socket.link(ME))
      return
    }
    socket.fetchGroups = async () => [GROUP]
    later(NETWORK_DELAY_MS, () => {
      socket.open()
      if (owesHistory) socket.emit('messaging-history.set', history(time.now()))
      owesHistory = false
    })
    // Counted from the creation of the socket, so it arrives 1700 ms after the opening at 300 ms.
    later(LIVE_MESSAGE_DELAY_MS, () => sendLiveMessage(socket, time.now()))
  })
}

/**
 * With five messages the first is dated five hours before `nowMs` and the last one hour before it.
 */
function history(nowMs: number): SocketEvents['messaging-history.set'] {
  return {
    chats: [{ id: MAJA.id }, { id: OMAR.id, unreadCount: 1 }, { id: GROUP.id, name: GROUP.subject }],
    contacts: [MAJA, OMAR],
    messages: HISTORY.map(([chat, sender, text], index) =>
      message(chat, sender, text, nowMs - (HISTORY.length - index) * 3_600_000),
    ),
  }
}

function sendLiveMessage(socket: ScriptedSocket, nowMs: number) {
  socket.emit('messages.upsert', { messages: [message(MAJA.id, MAJA, 'See you there!', nowMs)] })
}

/**
 * Only a group message names its participant, since there the chat id does not tell who wrote.
 * Timestamps are whole seconds, rounded down from milliseconds.
 */
function message(chat: string, sender: typeof MAJA | null, text: string, atMs: number): MessageRecord {
  return {
    key: {
      remoteJid: chat,
      id: randomUUID(),
      fromMe: sender === null,
      participant: chat === GROUP.id ? sender?.id : '',
    },
    message: { conversation: text },
    messageTimestamp: Math.floor(atMs / 1000),
    pushName: sender?.notify,
  }
}
