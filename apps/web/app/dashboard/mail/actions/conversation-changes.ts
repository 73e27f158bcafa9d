import type { useDispatchInboxConversationAction } from '@zenqo/hooks/local-actions/mail.ts'
import type { MailActionResult } from './run-mail-actions.ts'

type Act = ReturnType<typeof useDispatchInboxConversationAction>
type Action = Parameters<Act>[0]['action']

/**
 * Returns a function that changes the conversation. From Trash and Spam the server moves mail to the inbox, so undoing a
 * move there takes a second step for what came from the archive or from Spam.
 */
export function conversationChanges(act: Act, conversationId: string) {
  let from: string | null = null
  let isMoved = true
  return async (action: Action): Promise<MailActionResult> => {
    const isUndo = action === 'untrash' || action === 'notSpam'
    // Another ticked row of the conversation has moved it, and undoes that.
    if (isUndo && !isMoved) return
    const result = await act({ conversationId, action })
    if (result.ok && (action === 'trash' || action === 'spam')) {
      from = result.data.from
      isMoved = from !== action
    }
    return result.ok && isUndo && (from === 'archive' || from === 'spam')
      ? act({ conversationId, action: from })
      : result
  }
}
