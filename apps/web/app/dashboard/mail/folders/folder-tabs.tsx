import { useDispatchUnarchive, useDispatchUntrash } from '@zenqo/hooks/local-actions/mail.ts'
import { useCallback } from 'react'
import type { InboxEmail } from '../../mailbox/inbox-email.ts'
import { useFolderEmails, useSentEmails } from '../../mailbox/use-folder-emails.ts'
import { describeEmail, type ListViewProps } from '../list/list-view.ts'
import type { InboxRowProps } from '../rows/inbox-row.tsx'
import type { InboxRowAction } from '../rows/row-action.ts'
import { useMailRowActions } from '../rows/use-mail-row-actions.ts'
import { FolderList } from './folder-list.tsx'
import type { MailFolder } from './folders.ts'
import { TrashBar } from './trash-bar.tsx'

const NOT_SPAM = { key: 'not-spam', label: 'Not Spam', icon: 'action.reply', isLabelNoVerb: true } as const
const MOVE_TO_INBOX = { key: 'move-to-inbox', label: 'Move to Inbox', icon: 'navigation.back' } as const

function useDescribeRow(folder: MailFolder, { selectedId, onOpen }: ListViewProps) {
  const standardActions = useMailRowActions()
  const unarchive = useDispatchUnarchive()
  const untrash = useDispatchUntrash()
  return useCallback(
    (email: InboxEmail): InboxRowProps => {
      const { id } = email
      const standard = standardActions({ ...email, folder })
      const without = (...keys: string[]) => standard.filter(({ key }) => !keys.includes(key))
      let actions: InboxRowAction[] = standard
      if (folder === 'spam') actions = [{ ...NOT_SPAM, onClick: () => unarchive(id) }, ...without('spam', 'archive')]
      if (folder === 'trash') actions = [{ ...MOVE_TO_INBOX, onClick: () => untrash(id) }, ...without('trash')]
      return {
        ...describeEmail(email),
        dotColor: folder === 'starred' && !email.isRead ? 'unread' : undefined,
        isSelected: id === selectedId,
        actions,
        onOpen: () => onOpen(id, id),
      }
    },
    [folder, selectedId, onOpen, standardActions, unarchive, untrash],
  )
}

export function FolderTab({ folder, ...view }: ListViewProps & { folder: 'archive' | 'starred' | 'spam' | 'trash' }) {
  const { emails, ...state } = useFolderEmails(folder)
  const describeRow = useDescribeRow(folder, view)
  const { total, hasMore } = state.window
  return (
    <div className="flex h-full flex-col">
      {folder === 'trash' && total > 0 && <TrashBar total={total} hasMore={hasMore} />}
      <div className="min-h-0 flex-1">
        <FolderList {...view} folder={folder} state={state} rows={emails} describeRow={describeRow} />
      </div>
    </div>
  )
}

export function SentTab(view: ListViewProps) {
  const { emails, ...state } = useSentEmails()
  return <FolderList {...view} folder="sent" state={state} rows={emails} describeRow={useDescribeRow('sent', view)} />
}
