import { useDispatchInboxConversationAction } from '@zenqo/hooks/local-actions/mail.ts'
import { useCallback } from 'react'
import { type InboxEmail, NO_SUBJECT } from '../../mailbox/inbox-email.ts'
import { dispatchOpenAgentPanel } from '../../shell-signals/agent-panel.ts'
import { openSnoozePalette } from '../../shell-signals/signals.ts'
import { conversationChanges } from '../actions/conversation-changes.ts'
import type { MailActionResult } from '../actions/run-mail-actions.ts'
import { type MessageChange, useMessageChanges } from '../actions/use-message-changes.ts'
import type { InboxRowAction } from './row-action.ts'

/** These would move a trashed mail to another folder while it stays deleted, and no list would show it. */
const NOT_IN_TRASH = ['archive', 'snooze', 'spam']

/** A mail, by its own `id`. With a `conversationId`, changes apply to the whole conversation. */
export interface ActionTarget extends Pick<InboxEmail, 'id' | 'isRead' | 'isStarred' | 'subject' | 'snippet'> {
  conversationId?: string | undefined
  /** The folder view that shows the row. */
  folder?: string
  accountId?: string | null
}

type Dispatch<Name> = (change: Name) => Promise<MailActionResult>

function standardActions(target: ActionTarget, apply: Dispatch<MessageChange>): InboxRowAction[] {
  const { id, isRead, isStarred, subject, snippet, accountId = null } = target
  const isArchived = target.folder === 'archive'
  const setArchived = (value: boolean) => apply(value ? 'archive' : 'unarchive')
  const setRead = (value: boolean) => apply(value ? 'markRead' : 'markUnread')
  const setStarred = (value: boolean) => apply(value ? 'star' : 'unstar')
  return [
    {
      key: 'archive',
      label: isArchived ? 'Move to Inbox' : 'Archive',
      tone: 'success',
      icon: 'status.selection',
      onClick: () => setArchived(!isArchived),
      undo: () => setArchived(isArchived),
    },
    {
      key: 'trash',
      label: 'Trash',
      tone: 'danger',
      icon: 'action.delete',
      onClick: () => apply('trash'),
      undo: () => apply('untrash'),
    },
    {
      key: 'read',
      label: isRead ? 'Mark unread' : 'Mark read',
      tone: 'brand',
      icon: isRead ? 'status.unread' : 'action.email',
      onClick: () => setRead(!isRead),
      set: setRead,
    },
    {
      key: 'draft',
      label: 'Ask Qiro to draft',
      icon: 'action.newDraft',
      onClick: () =>
        dispatchOpenAgentPanel({
          source: 'ask-ai',
          pendingAction: {
            kind: 'mail_reply',
            messageId: id,
            accountId,
            subject: subject === NO_SUBJECT ? null : subject,
          },
        }),
    },
    {
      key: 'star',
      label: isStarred ? 'Unstar' : 'Star',
      tone: 'warning',
      icon: 'status.favorite',
      iconClassName: isStarred ? 'fill-current text-warning' : undefined,
      onClick: () => setStarred(!isStarred),
      set: setStarred,
    },
    {
      key: 'snooze',
      label: 'Snooze',
      icon: 'status.time',
      onClick: () =>
        openSnoozePalette({
          entityType: 'email',
          entityId: id,
          sourceTitle: subject,
          sourcePreview: snippet,
        }),
    },
  ]
}

const spamAction = (apply: Dispatch<'spam' | 'notSpam'>): InboxRowAction => ({
  key: 'spam',
  label: 'Report spam',
  icon: 'status.error',
  onClick: () => apply('spam'),
  undo: () => apply('notSpam'),
})

/** Returns a stable function that lists the standard actions of a row. */
export function useMailRowActions(): (target: ActionTarget) => InboxRowAction[] {
  const actOnConversation = useDispatchInboxConversationAction()
  const ofMessage = useMessageChanges()
  return useCallback(
    target => {
      const { id, conversationId, folder } = target
      const ofConversation = conversationId ? conversationChanges(actOnConversation, conversationId) : null
      const actions = ofConversation
        ? [...standardActions(target, ofConversation), spamAction(ofConversation)]
        : standardActions(target, change => ofMessage[change](id))
      return folder === 'trash' ? actions.filter(({ key }) => !NOT_IN_TRASH.includes(key)) : actions
    },
    [actOnConversation, ofMessage],
  )
}
