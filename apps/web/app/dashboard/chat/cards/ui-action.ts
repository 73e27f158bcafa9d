import { mailHref } from '../../navigation/mail-address.ts'
import type { LocalRouter } from '../../navigation/router.ts'
import type { ChatUiAction } from '../message/callbacks.ts'

/** Returns whether the action was applied. */
export function applyChatUiAction(router: Pick<LocalRouter, 'push'>, { type, messageIds }: ChatUiAction): boolean {
  const [messageId] = messageIds
  if (type !== 'highlight_inbox' || messageId === undefined) return false
  router.push(mailHref(messageId))
  return true
}
