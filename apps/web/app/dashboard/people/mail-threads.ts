import type { MailboxMessage } from '@zenqo/local-db/display/mail.ts'

const EPOCH = new Date(0).toISOString()

/** 0 for a time that can't be read. */
export const msOf = (timestamp: string): number => Date.parse(timestamp) || 0

export interface MailThreadSummary {
  key: string
  count: number
  /** Time, direction and message are those of the latest message. */
  timestamp: string
  direction: 'sent' | 'received'
  latest: MailboxMessage
  /** Of the latest message, or of an earlier latest one when that has none. */
  subject: string | null
}

/** One summary for each thread of each account, in the order of first appearance. */
export function groupMailThreads(messages: readonly MailboxMessage[]): MailThreadSummary[] {
  const threads = new Map<string, MailThreadSummary>()
  for (const message of messages) {
    const key = JSON.stringify([message.connectionId, message.threadId || `solo-${message.id}`])
    const timestamp = (message.isOutbound ? message.sentAt : message.receivedAt) ?? message.createdAt ?? EPOCH
    const known = threads.get(key)
    const count = (known?.count ?? 0) + 1
    if (known && msOf(timestamp) <= msOf(known.timestamp)) known.count = count
    else {
      const direction = message.isOutbound ? 'sent' : 'received'
      const subject = message.subject || known?.subject || null
      threads.set(key, { key, count, timestamp, direction, latest: message, subject })
    }
  }
  return [...threads.values()]
}
