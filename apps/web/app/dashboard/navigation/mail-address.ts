export const INBOX_HREF = '/dashboard/inbox'

export const mailHref = (messageId: string) => `${INBOX_HREF}?messageId=${encodeURIComponent(messageId)}`
/** To go on with a reply to the mail: also when that was archived since, it opens in the tab that the inbox shows. */
export const replyHref = (messageId: string) => `${mailHref(messageId)}&reply=1`
export const threadHref = (threadId: string) => `${INBOX_HREF}?thread=${encodeURIComponent(threadId)}`
