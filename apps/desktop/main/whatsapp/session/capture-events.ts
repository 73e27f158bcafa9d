import type { Stop, Time } from '@zenqo/contracts/time.ts'
import type { Operation } from '@zenqo/contracts/whatsapp/operations.ts'
import type { SocketEvents, WhatsAppSocket } from '../client/runtime.ts'
import { chatsOps, chatUpdateOps, contactOps } from '../normalize/chats.ts'
import { groupOps, groupParticipantOps } from '../normalize/groups.ts'
import { messageDeleteOps, messageUpdateOps } from '../normalize/message-changes.ts'
import { messagesOps, reactionOps } from '../normalize/messages.ts'
import type { OwnIdentity } from '../normalize/payloads.ts'

/** Turns a socket's content events into operations. Returns what removes each listener. */
export function captureEvents(
  socket: WhatsAppSocket,
  { own, time, onOps }: { own(): OwnIdentity; time: Pick<Time, 'now'>; onOps(ops: Operation[]): void },
): Stop[] {
  const capture = <Event extends keyof SocketEvents>(
    event: Event,
    convert: (payload: SocketEvents[Event]) => Operation[],
  ) => socket.on(event, payload => onOps(convert(payload)))

  return [
    capture('messaging-history.set', ({ chats, contacts, messages }) => [
      ...chatsOps(chats),
      ...contactOps(contacts),
      ...messagesOps(messages, own(), time.now()),
    ]),
    capture('messages.upsert', ({ messages }) => messagesOps(messages, own(), time.now())),
    capture('messages.update', messageUpdateOps),
    capture('messages.delete', messageDeleteOps),
    capture('messages.reaction', reactions => reactionOps(reactions, own(), time.now())),
    capture('chats.upsert', chatsOps),
    capture('chats.update', chatUpdateOps),
    capture('contacts.upsert', contactOps),
    capture('contacts.update', contactOps),
    capture('lid-mapping.update', ({ lid, pn }) => contactOps([{ id: lid, lid, phoneNumber: pn }])),
    capture('groups.upsert', groupOps),
    capture('groups.update', groupOps),
    capture('group-participants.update', change => groupParticipantOps(change, own())),
  ]
}
