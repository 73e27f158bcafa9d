import type { Stop } from '@zenqo/contracts/time.ts'

/** By the message that the reader opens: the reply whose dock is gone, and which the next one is to continue. */
const reopened = new Map<string, string>()
const readers = new Set<{ messageId: string }>()

/** Returns false when the message has a reader already, whose dock would not change. */
export function reopenReply(messageId: string, draftId: string): boolean {
  if ([...readers].some(reader => reader.messageId === messageId)) return false
  reopened.set(messageId, draftId)
  return true
}

export const reopenedReply = (messageId: string) => reopened.get(messageId)

export function registerReader(messageId: string): Stop {
  const reader = { messageId }
  readers.add(reader)
  reopened.delete(messageId)
  return () => void readers.delete(reader)
}
