import type { Stop } from '@zenqo/contracts/time.ts'
import type { VirtualListHandle } from '@zenqo/ui/lists/virtual-list.tsx'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useMessageBodyDemand } from '../../mailbox/use-message-body.ts'
import { ARCHIVE_THREAD_EVENT } from '../../shell-signals/signals.ts'
import { ReplyArea } from '../dock/reply-area.tsx'
import { ReplyDockSending } from '../dock/reply-dock-sending.tsx'
import { replyAllId, type ReplyMode } from '../dock/reply-prefill.ts'
import { useReplyHandoff } from '../dock/use-reply-handoff.ts'
import { ThreadList, type ThreadListProps } from './thread-list.tsx'
import { ThreadStale, ThreadUnavailable } from './thread-notices.tsx'
import { BACK, ThreadTopBar } from './thread-top-bar.tsx'
import { useCorrespondentRail } from './use-correspondent-rail.ts'
import { useShownThread } from './use-shown-thread.ts'
import { useThreadActions } from './use-thread-actions.ts'
import { type ThreadKeys, useThreadKeys } from './use-thread-keys.ts'
import { useThreadLayout } from './use-thread-layout.ts'

export interface ThreadDetailProps {
  /** The message that the user opened; the rest of the thread is found from it. */
  messageId: string
  onClose: () => void
  /**
   * Closes the reader at once as a change begins that takes the thread from its list, so that the next key is for the next
   * mail. Returns what to call when the change has failed. Default: `onClose`, after the change.
   */
  onLeave?: () => Stop
  /** Whether the rail shows the thread's correspondent. Default: false. */
  showCorrespondentRail?: boolean
  /** Called when the opened message's body is first shown. */
  onBodyReady?: ThreadListProps['onBodyReady']
  /** Default: "Back". */
  backLabel?: string
}

/** One mail conversation with its reply dock. Another `messageId` starts it afresh. */
export const ThreadDetail = (props: ThreadDetailProps) => <ThreadReader key={props.messageId} {...props} />

function ThreadReader(props: ThreadDetailProps) {
  const { messageId, onClose, onLeave, showCorrespondentRail = false, onBodyReady, backLabel = BACK } = props
  const list = useRef<VirtualListHandle>(null)
  const [isAtEnd, setAtEnd] = useState(true)
  const thread = useShownThread(messageId)
  const layout = useThreadLayout(thread)
  const actions = useThreadActions(thread, layout.expandedIds, onClose, onLeave)
  const handoff = useReplyHandoff(thread)
  useCorrespondentRail(showCorrespondentRail, thread)

  // Once a reply is on its way or the reader is hidden, "r" is no longer for the message that had the cursor.
  const { restCursor } = layout
  const sendingId = handoff.sending?.id
  useEffect(() => {
    if (sendingId) restCursor()
  }, [sendingId, restCursor])
  useEffect(() => restCursor, [restCursor])

  const isSending = handoff.sending !== null
  const wasSending = useRef(isSending)
  const lastIndex = layout.items.length - 1
  useEffect(() => {
    const hasEnded = wasSending.current && !isSending
    wasSending.current = isSending
    // The sent message is taller than the card whose place it takes.
    if (hasEnded && isAtEnd) list.current?.scrollToIndex(lastIndex, { align: 'end' })
  }, [isSending, isAtEnd, lastIndex])

  // The bodies that are likely to be opened next.
  const cursorId = thread.open ? layout.cursorId : undefined
  useMessageBodyDemand([cursorId, thread.messages.at(-1)?.row.id].filter(id => id !== undefined))

  const atCursor = (act: (id: string) => void) => (cursorId ? () => act(cursorId) : undefined)
  function answer(mode: ReplyMode) {
    if (layout.cursor) {
      if (cursorId) handoff.requestReply(cursorId, mode, false)
      return
    }
    // What is added to a reply on its way is for the same people, though others may have written since.
    const record = handoff.dock?.record
    const lastReply = handoff.sending || record?.people ? record : undefined
    const id = lastReply && lastReply.mode !== 'forward' ? lastReply.parent : handoff.restId
    if (!id) return
    const rows = thread.messages.map(({ row }) => row)
    const answeredId = mode === 'reply-all' ? replyAllId(rows, id, thread.myEmails) : id
    handoff.requestReply(answeredId, mode, false, lastReply?.people)
  }
  // Without a cursor, the opened message is forwarded: the newest may be the user's own private answer, or folded away.
  const forwardId = (layout.cursor && cursorId) ?? messageId
  const letterKeys: ThreadKeys = {
    j: () => layout.moveCursor(1),
    k: () => layout.moveCursor(-1),
    o: atCursor(layout.toggleExpanded),
    O: layout.toggleAll,
    '#': () => actions.trashThread?.(),
    // With a half-written text in the dock, "r" and "a" lead into it, while a forward is of the message itself.
    r: () => answer('reply'),
    a: () => answer('reply-all'),
    f: atCursor(() => handoff.requestReply(forwardId, 'forward', true)),
    e: () => actions.archiveThread?.(),
    u: () => actions.markThreadUnread?.(),
  }
  const handleArchiveRequest = useEffectEvent((event: Event) => {
    if (event instanceof CustomEvent && event.detail === messageId) actions.archiveThread?.()
  })
  useEffect(() => {
    const listener = (event: Event) => handleArchiveRequest(event)
    window.addEventListener(ARCHIVE_THREAD_EVENT, listener)
    return () => window.removeEventListener(ARCHIVE_THREAD_EVENT, listener)
  }, [])

  // While the next dock is loading, letters are no shortcuts: the user may be typing for it already.
  const isDockLoading = handoff.entry?.status === 'loading'
  useThreadKeys(isDockLoading ? { Escape: onClose } : { Escape: onClose, ...letterKeys })

  return (
    <div data-thread-reader="" className="flex h-full min-h-0 flex-1 flex-col">
      <ThreadTopBar backLabel={backLabel} onClose={onClose} actions={actions} />
      {thread.open && thread.error && <ThreadStale thread={thread} />}
      {thread.open ? (
        <ThreadList
          {...{ list, thread, layout, actions, onBodyReady }}
          footer={handoff.sending && <ReplyDockSending {...handoff.sending} />}
          onEndChange={setAtEnd}
          onReply={({ id }, mode) => {
            layout.focusMessageId(id)
            handoff.requestReply(id, mode, true)
          }}
        />
      ) : (
        <ThreadUnavailable thread={thread} />
      )}
      <ReplyArea thread={thread} handoff={handoff} forwardId={forwardId} edge={!isAtEnd} />
    </div>
  )
}
