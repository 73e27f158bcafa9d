import type { ChatRecord, MessageChange } from './payloads.ts'
import { int4, numeric } from './values.ts'

/** WhatsApp's status of a message that its receiver has read. */
const READ_STATUS = 4

export type UnreadCounts = ReturnType<typeof createUnreadCounts>

/**
 * Keeps in `totals` how many messages are unread in each chat. The client reports only what is added, and the server
 * takes totals.
 */
export function createUnreadCounts(totals: Record<string, number>) {
  const listed = new Set<unknown>()
  const totalOf = (id: ChatRecord['id']) => (id && totals[id]) || 0
  function setTotal(id: ChatRecord['id'], total: number) {
    if (!id) return
    if (total > 0) totals[id] = total
    else delete totals[id]
  }

  return {
    /** For whole chats. Each part of a long history repeats them, with a count that may be outdated by then. */
    list: (chats: readonly ChatRecord[]): ChatRecord[] =>
      chats.map(({ id, name, unreadCount }) => {
        if (!listed.has(id)) setTotal(id, int4(numeric(unreadCount) ?? 0))
        listed.add(id)
        return { id, name, unreadCount: totalOf(id) }
      }),
    /** For changed chats, where 0 means read, and -1 marked as unread by the user. */
    add: (updates: readonly ChatRecord[]): ChatRecord[] =>
      updates.map(update => {
        const change = numeric(update.unreadCount)
        if (change === null) return update
        setTotal(update.id, change > 0 ? totalOf(update.id) + change : Math.abs(change))
        return { ...update, unreadCount: totalOf(update.id) }
      }),
    /** For messages that the user has read on the phone. Returns their chats. */
    read(changes: readonly MessageChange[]): ChatRecord[] {
      const chats = changes.flatMap(({ key, update }) =>
        key && !key.fromMe && update?.status === READ_STATUS ? key.remoteJid : [],
      )
      for (const id of chats) setTotal(id, totalOf(id) - 1)
      return [...new Set(chats)].map(id => ({ id, unreadCount: totalOf(id) }))
    },
  }
}
