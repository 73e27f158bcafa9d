import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useEffect, useMemo, useState } from 'react'
import { useAgentChatDispatch } from '../chat-session/use-agent-chat.ts'
import { FindField } from '../pieces/find-field.tsx'
import { type HistoryEditsState, withHistoryEdits } from './history/history-edits.ts'
import { HistoryList } from './history/history-list.tsx'
import { HistorySearchResults } from './history/history-search-results.tsx'
import { useConversations, useHistoryHiddenIds } from './history/use-conversations.ts'
import { useHistoryEdits } from './history/use-history-edits.ts'
import { useHistorySearch } from './history/use-history-search.ts'

const HISTORY_DELETED_COPY = 'Deleted'
const HISTORY_UNDO_COPY = 'Undo'
const HISTORY_FAILED_COPY = "That didn't go through."

const icon = SEMANTIC_ICONS['navigation.chat']
const FAILED = { icon, title: 'Conversations could not load', body: 'Try opening your saved conversations again.' }
const EMPTY = { icon, title: 'No conversations yet', body: 'Start a new chat. Your conversations collect here.' }

/** Centered, and scrolled from anywhere across the page. The rail, 300 px wide, floats beside it and not above its buttons. */
const COLUMN = 'px-[max(24px,calc((100%-720px)/2))] min-[1024px]:pr-[max(332px,calc((100%-720px)/2))]'

interface HistoryTabProps {
  activeConversationId: string | null
  onSelect: (conversationId: string) => void
}

/** Past conversations, to search, open, rename and delete. */
export function HistoryTab(selection: HistoryTabProps) {
  const { newConversation } = useAgentChatDispatch()
  const [text, setText] = useState('')
  const search = useHistorySearch(text)
  const hiddenIds = useHistoryHiddenIds()
  const { conversations, isLoading, error, refetch } = useConversations(hiddenIds)
  const { state: edits, listed, remove, rename, undo } = useHistoryEdits()
  useEffect(() => listed(conversations), [listed, conversations])
  const rows = useMemo(() => withHistoryEdits(edits, conversations, row => row.id), [edits, conversations])

  function deleteConversation(id: string) {
    remove(id)
    if (id === selection.activeConversationId) newConversation()
  }

  function content() {
    if (search.active) return <HistorySearchResults {...selection} {...{ search, hiddenIds, edits }} />
    if (rows.length > 0)
      return <HistoryList {...selection} rows={rows} onDelete={deleteConversation} onRename={rename} />
    if (error && conversations.length === 0) {
      const retry = (
        <Button variant="secondary" onClick={() => void refetch()}>
          Try again
        </Button>
      )
      return <EmptyState variant="action" {...FAILED} action={retry} />
    }
    if (isLoading) return <EmptyState variant="pending" status="Opening conversations" className="animate-late" />
    return <EmptyState variant="idle" {...EMPTY} />
  }

  return (
    <div className="relative flex h-full flex-col">
      <div className={`${COLUMN} pt-6 pb-3`}>
        <FindField label="Search conversations" value={text} onChange={setText} />
      </div>
      <div className={`${COLUMN} min-h-0 flex-1 overflow-y-auto pb-20`}>{content()}</div>
      <NoticeBar edits={edits} onUndo={undo} />
    </div>
  )
}

function NoticeBar({ edits: { pendingId, failed }, onUndo }: { edits: HistoryEditsState; onUndo: () => void }) {
  return (
    <div role="status" className="absolute bottom-6 left-1/2 -translate-x-1/2">
      {(pendingId || failed) && (
        <div
          data-history-bar={pendingId ? 'deleted' : 'failed'}
          className="type-row flex h-(--toast-height) animate-menu-enter items-center gap-6 rounded-lg bg-surface-3 px-4 text-ink-1 shadow-popover"
        >
          {pendingId ? HISTORY_DELETED_COPY : HISTORY_FAILED_COPY}
          {pendingId && (
            <Button variant="tertiary" size="sm" className="-mr-2" onClick={onUndo}>
              {HISTORY_UNDO_COPY}
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
