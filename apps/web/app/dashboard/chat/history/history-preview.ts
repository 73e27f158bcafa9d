import type { CanonicalChatMessage } from '@zenqo/contracts/chat/messages.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import type { AgentChatDispatch } from '../../chat-session/chat-state.ts'
import type { HistoryPreview } from '../chat-tab.tsx'
import { selectMentionedPeople } from '../rail/mentioned-people.ts'

const HOVER_PREVIEW_DELAY_MS = 50
const PREFETCH_CONCURRENCY = 3

const historyPreviewPeople = (messages: readonly CanonicalChatMessage[]) =>
  selectMentionedPeople(messages.map(message => ({ ...message, text: message.content })))

/** Reads the people of past conversations, ahead of the pointer where it can, and shows those of the hovered one. */
export function createHistoryPreviews(
  chat: Pick<AgentChatDispatch, 'previewConversation' | 'cancelConversationPreview'>,
  show: (preview: HistoryPreview) => void,
  time: Time,
) {
  const cache = new Map<string, HistoryPreview>()
  /** Prefetches that wait in the queue or run. */
  const prefetching = new Set<string>()
  const queue: string[] = []
  let hoveredId: string | null = null
  let hoverTimer: { cancel(): void } | undefined

  async function read(conversationId: string) {
    // After a failed read the rail keeps what it shows.
    const messages = await chat.previewConversation(conversationId).catch(() => null)
    if (!messages) return
    const preview = { conversationId, people: historyPreviewPeople(messages) }
    cache.set(conversationId, preview)
    if (hoveredId === conversationId) show(preview)
  }

  async function prefetchNext() {
    const running = prefetching.size - queue.length
    const id = running < PREFETCH_CONCURRENCY ? queue.shift() : undefined
    if (id === undefined) return
    await read(id)
    prefetching.delete(id)
    void prefetchNext()
  }

  const isKnown = (id: string) => cache.has(id) || prefetching.has(id)

  function onCancel() {
    hoverTimer?.cancel()
    if (hoveredId && !isKnown(hoveredId)) chat.cancelConversationPreview(hoveredId)
    hoveredId = null
  }

  return {
    onCancel,
    onHover(id: string) {
      onCancel()
      hoveredId = id
      const cached = cache.get(id)
      if (cached) show(cached)
      else if (!prefetching.has(id)) hoverTimer = time.after(HOVER_PREVIEW_DELAY_MS, () => void read(id))
    },
    prefetch(id: string) {
      if (isKnown(id)) return
      prefetching.add(id)
      queue.push(id)
      void prefetchNext()
    },
    stop() {
      onCancel()
      for (const id of queue.splice(0)) prefetching.delete(id)
    },
  }
}
