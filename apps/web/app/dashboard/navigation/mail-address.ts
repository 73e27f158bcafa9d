import { UUID } from '@zenqo/local-db/engine/admission/account-scope.ts'

export const INBOX_HREF = '/dashboard/inbox'

export const mailHref = (messageId: string) => `${INBOX_HREF}?messageId=${messageId}`
export const threadHref = (threadId: string) => `${INBOX_HREF}?thread=${threadId}`

/** What an address of the inbox leads to. What is no id leads to nothing. */
export function readMailAddress(search: URLSearchParams): { messageId: string | null; threadId: string | null } {
  const idOf = (text: string | null) => (text && UUID.test(text) ? text : null)
  return { messageId: idOf(search.get('messageId')), threadId: idOf(search.get('thread')) }
}
