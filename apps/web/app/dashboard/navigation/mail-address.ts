export const INBOX_HREF = '/dashboard/inbox'

export const mailHref = (messageId: string) => `${INBOX_HREF}?messageId=${encodeURIComponent(messageId)}`
export const threadHref = (threadId: string) => `${INBOX_HREF}?thread=${encodeURIComponent(threadId)}`
