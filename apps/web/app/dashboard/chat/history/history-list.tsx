import { systemTime } from '@zenqo/contracts/time.ts'
import { useEffect, useMemo, useRef } from 'react'
import { useAgentChatDispatch } from '../../chat-session/use-agent-chat.ts'
import { useChatTab } from '../chat-tab.tsx'
import { ConversationRow } from './conversation-row.tsx'
import { createHistoryPreviews } from './history-preview.ts'
import type { HistoryRow } from './use-conversations.ts'

interface HistoryListProps {
  rows: readonly HistoryRow[]
  activeConversationId: string | null
  onSelect: (id: string) => void
  onDelete: (id: string) => void
  onRename: (id: string, title: string) => void
}

/** Resting on a row shows its people in the rail. Rows that scroll into view are read ahead for that. */
export function HistoryList({ rows, activeConversationId, onDelete, ...actions }: HistoryListProps) {
  const chat = useAgentChatDispatch()
  const { setHistoryPreview } = useChatTab()
  const previews = useMemo(() => createHistoryPreviews(chat, setHistoryPreview, systemTime), [chat, setHistoryPreview])
  useEffect(() => previews.stop, [previews])

  const list = useRef<HTMLUListElement>(null)
  useEffect(() => {
    const ids = new Map([...list.current!.children].map((element, index) => [element, rows[index]!.id]))
    const observer = new IntersectionObserver(entries => {
      for (const { target } of entries.filter(entry => entry.isIntersecting)) {
        observer.unobserve(target)
        previews.prefetch(ids.get(target)!)
      }
    })
    for (const element of ids.keys()) observer.observe(element)
    return () => observer.disconnect()
  }, [rows, previews])

  function remove(id: string) {
    previews.onCancel()
    setHistoryPreview(null)
    onDelete(id)
  }
  return (
    <ul ref={list} aria-label="Conversations">
      {rows.map(row => (
        <ConversationRow
          key={row.id}
          {...row}
          {...actions}
          isActive={row.id === activeConversationId}
          onDelete={remove}
          onHoverPreview={previews.onHover}
          onCancelPreview={previews.onCancel}
        />
      ))}
    </ul>
  )
}
