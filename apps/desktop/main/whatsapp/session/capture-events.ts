import type { Time } from '@zenqo/contracts/time.ts'
import type { Operation } from '@zenqo/contracts/whatsapp/operations.ts'
import type { SocketEvents, WhatsAppSocket } from '../client/runtime.ts'
import { chatsOps, chatUpdateOps, contactOps } from '../normalize/chats.ts'
import { groupOps, groupParticipantOps } from '../normalize/groups.ts'
import { messageDeleteOps, messageUpdateOps } from '../normalize/message-changes.ts'
import { messagesOps, reactionOps } from '../normalize/messages.ts'
import type { OwnIdentity } from '../normalize/payloads.ts'
import type { UnreadCounts } from '../normalize/unread-counts.ts'
import { chunk } from '../normalize/values.ts'

interface CaptureDeps {
  own(): OwnIdentity
  /** Outlasts the socket. */
  unread: UnreadCounts
  time: Pick<Time, 'now'>
  onOps(ops: Iterable<Operation>): void
}

/** Turns a socket's content events into operations. */
export function captureEvents(socket: WhatsAppSocket, { own, unread, time, onOps }: CaptureDeps): void {
  const capture = <Event extends keyof SocketEvents>(
    event: Event,
    convert: (payload: SocketEvents[Event]) => Iterable<Operation>,
  ) => socket.on(event, payload => onOps(convert(payload)))

  capture('messaging-history.set', ({ chats, contacts, messages }) =>
    historyOps({ chats: unread.list(chats), contacts, messages }, own(), time.now()),
  )
  capture('messages.upsert', ({ messages }) => messagesOps(messages, own(), time.now()))
  capture('messages.update', changes => [...messageUpdateOps(changes), ...chatUpdateOps(unread.read(changes))])
  capture('messages.delete', messageDeleteOps)
  capture('messages.reaction', reactions => reactionOps(reactions, own(), time.now()))
  capture('chats.upsert', chats => chatsOps(unread.list(chats)))
  capture('chats.update', updates => chatUpdateOps(unread.add(updates)))
  capture('contacts.upsert', contactOps)
  capture('contacts.update', contactOps)
  capture('lid-mapping.update', ({ lid, pn }) => contactOps([{ id: lid, lid, phoneNumber: pn }]))
  capture('groups.upsert', groupOps)
  capture('groups.update', groupOps)
  capture('group-participants.update', change => groupParticipantOps(change, own()))
}

/** A few milliseconds of work. */
const HISTORY_SLICE_ROWS = 500

/** Converts a slice at a time, as the operations are taken. */
function* historyOps(
  { chats, contacts, messages }: SocketEvents['messaging-history.set'],
  own: OwnIdentity,
  nowMs: number,
): Iterable<Operation> {
  for (const slice of chunk(chats, HISTORY_SLICE_ROWS)) yield* chatsOps(slice)
  for (const slice of chunk(contacts, HISTORY_SLICE_ROWS)) yield* contactOps(slice)
  for (const slice of chunk(messages, HISTORY_SLICE_ROWS)) yield* messagesOps(slice, own, nowMs)
}
