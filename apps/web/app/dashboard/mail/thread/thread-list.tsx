import type { MailboxMessage } from '@zenqo/local-db/display/mail.ts'
import { VirtualList, type VirtualListHandle } from '@zenqo/ui/lists/virtual-list.tsx'
import { type ReactNode, type RefObject, useCallback, useMemo } from 'react'
import { hasOtherRecipients, type ReplyMode } from '../dock/reply-prefill.ts'
import { FoldRow } from './fold-row.tsx'
import { type ThreadItem, threadFoldLabel } from './fold-thread.ts'
import { MessageBlock, type MessageBlockProps } from './message/message-block.tsx'
import { threadParticipantsLine } from './people-lines.ts'
import { ThreadColumn } from './thread-column.tsx'
import { ThreadHeading } from './thread-heading.tsx'
import type { ShownThread } from './use-shown-thread.ts'
import type { ThreadActions } from './use-thread-actions.ts'
import type { ThreadLayout } from './use-thread-layout.ts'
import { useThreadScroll } from './use-thread-scroll.ts'

const ESTIMATED_HEIGHT = 64
const OVERSCAN = 400

export interface ThreadListProps {
  list: RefObject<VirtualListHandle | null>
  thread: ShownThread
  layout: ThreadLayout
  actions: ThreadActions
  footer: ReactNode
  onReply: (message: MailboxMessage, mode: ReplyMode) => void
  onEndChange: (isAtEnd: boolean) => void
  onBodyReady: MessageBlockProps['onBodyReady']
}

export function ThreadList({
  list,
  thread,
  layout,
  actions,
  footer,
  onReply,
  onEndChange,
  onBodyReady,
}: ThreadListProps) {
  const { messages, selfEmails, window } = thread
  const { items, seenIds, expandedIds, detailIds } = layout
  const handleViewChange = useThreadScroll(list, thread, layout)
  const loaded = useMemo(() => new Map(messages.map(message => [message.row.id, message])), [messages])
  const count = thread.isPrepared || thread.acquiring ? null : window.total
  const participants = useMemo(() => threadParticipantsLine(messages, selfEmails, count), [messages, selfEmails, count])

  const itemKey = useCallback(
    (index: number) => {
      const item = items[index]
      if (!item) return `thread:${index}`
      return item.kind === 'fold' ? `fold:${item.start}` : (seenIds.get(item.index) ?? `thread:${item.index}`)
    },
    [items, seenIds],
  )
  const messageOf = (item: ThreadItem | undefined) =>
    item?.kind === 'message' ? loaded.get(window.ids.get(item.index) ?? '') : undefined

  function renderItem(item: ThreadItem | undefined) {
    if (item?.kind === 'fold') {
      const label = threadFoldLabel(item.count, item.start > window.seedIndex ? 'later' : 'earlier')
      return <FoldRow label={label} onReveal={() => layout.reveal(item)} />
    }
    const message = messageOf(item)
    if (!message) return <div style={{ height: ESTIMATED_HEIGHT }} />
    const { row } = message
    const { id } = row
    return (
      <MessageBlock
        message={message}
        photoUrl={thread.senders.get(row.fromContactId)?.photoUrl}
        contentSplit={thread.snapshot.rows.find(body => body.id === id)?.content_split}
        selfEmails={selfEmails}
        isExpanded={expandedIds.has(id)}
        isUnderCursor={layout.cursor !== null && layout.cursorId === id}
        detailsShown={detailIds.has(id)}
        menu={{
          canReplyAll: hasOtherRecipients(row, thread.myEmails),
          starred: row.isStarred,
          onReply: mode => onReply(row, mode),
          onToggleStar: () => void actions.toggleMessageStar(row),
          onMarkUnread: () => actions.markMessageUnread(row),
          onTrash: () => void actions.trashMessage(row),
        }}
        onFocusMessage={() => layout.focusMessageId(id)}
        onToggle={() => {
          if (!expandedIds.has(id)) layout.focusMessageId(id)
          layout.toggleExpanded(id)
        }}
        onToggleDetails={() => layout.toggleDetails(id)}
        onBodyReady={id === thread.messageId ? onBodyReady : undefined}
      />
    )
  }

  return (
    <VirtualList
      ref={list}
      ariaLabel="Messages"
      className="min-h-0 flex-1 [scrollbar-gutter:stable_both-edges]"
      count={items.length}
      estimatedHeight={ESTIMATED_HEIGHT}
      overscan={OVERSCAN}
      itemKey={itemKey}
      itemAttributes={index =>
        items[index]?.kind === 'fold' || messageOf(items[index]) ? {} : { 'aria-hidden': true }
      }
      renderItem={index => <ThreadColumn>{renderItem(items[index])}</ThreadColumn>}
      header={
        <ThreadHeading subject={thread.open?.subject ?? null} participants={participants} whole={detailIds.size > 0} />
      }
      footer={<ThreadColumn className="pb-4">{footer}</ThreadColumn>}
      onViewChange={view => {
        handleViewChange(view)
        onEndChange(view.isAtEnd)
      }}
    />
  )
}
