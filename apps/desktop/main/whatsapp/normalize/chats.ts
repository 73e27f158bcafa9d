/*
 * Turns chat and contact records into operations for the server. Records whose address fails
 * `validJid` are dropped, the other values are fitted to the contract's limits, and `chunk` splits
 * the rows, so a list without usable records gives no operation.
 */
import { NAME_MAX } from '@zenqo/contracts/whatsapp/fields.ts'
import type { ChatRow, ChatUpdateRow, ContactRow, Operation } from '@zenqo/contracts/whatsapp/operations.ts'
import type { ChatRecord, ContactRecord } from './payloads.ts'
import { chunk, int4, numeric, optionalJid, stripDevice, truncate, validJid } from './values.ts'

const GROUP_SERVER = '@g.us'

export function chatsOps(chats: readonly ChatRecord[]): Operation[] {
  const all = chats.flatMap(({ id, name, unreadCount }): ChatRow | [] => {
    if (!validJid(id)) return []
    return {
      jid: id,
      name: truncate(name, NAME_MAX),
      isGroup: id.endsWith(GROUP_SERVER),
      unreadCount: int4(numeric(unreadCount) ?? 0),
    }
  })
  return chunk(all).map(rows => ({ kind: 'chats', rows }))
}

/**
 * Leaves out what the update doesn't mention, where `chatsOps` would fill in 0. A record with only
 * `unreadCount: 0` becomes a row with `jid` and `unreadCount`, without a `name` that would read as
 * null.
 */
export function chatUpdateOps(updates: readonly ChatRecord[]): Operation[] {
  const all = updates.flatMap((update): ChatUpdateRow | [] => {
    const name = truncate(update.name, NAME_MAX)
    const unread = numeric(update.unreadCount)
    if (!validJid(update.id) || (name === null && unread === null)) return []
    return { jid: update.id, ...(name !== null && { name }), ...(unread !== null && { unreadCount: int4(unread) }) }
  })
  return chunk(all).map(rows => ({ kind: 'chat_updates', rows }))
}

export function contactOps(contacts: readonly ContactRecord[]): Operation[] {
  // A history has two records for some businesses, of which one has the name.
  const all = new Map<string, ContactRow>()
  for (const { id, lid, phoneNumber, name, notify } of contacts) {
    // A history lists groups too.
    if (!validJid(id) || id.endsWith(GROUP_SERVER)) continue
    // Later records win only where they hold a value: after `name: 'Maja'`, a second record
    // without a name keeps 'Maja'.
    const known = all.get(id)
    all.set(id, {
      ...known,
      ...(lid && { lid: optionalJid(stripDevice(lid)) }),
      ...(phoneNumber && { phoneNumber: optionalJid(stripDevice(phoneNumber)) }),
      jid: id,
      name: truncate(name, NAME_MAX) ?? known?.name ?? null,
      pushName: truncate(notify, NAME_MAX) ?? known?.pushName ?? null,
    })
  }
  return chunk([...all.values()]).map(rows => ({ kind: 'contacts', rows }))
}
