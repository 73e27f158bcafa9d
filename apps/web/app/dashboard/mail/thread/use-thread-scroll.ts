import { systemTime } from '@zenqo/contracts/time.ts'
import type { ListView, VirtualListHandle } from '@zenqo/ui/lists/virtual-list.tsx'
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react'
import { itemIndexOf } from './fold-thread.ts'
import { clearThreadView, rememberThreadView, type ThreadView } from './thread-view-memory.ts'
import type { ShownThread } from './use-shown-thread.ts'
import type { ThreadLayout } from './use-thread-layout.ts'

/** Bodies get their heights late, so the remembered place may be out of reach at first. */
const RESTORE_RETRY_MS = 50
const RESTORE_TIMEOUT_MS = 1500

/** Moves the loaded window with the list, follows the cursor, and saves and restores where the user left the thread. */
export function useThreadScroll(list: RefObject<VirtualListHandle | null>, thread: ShownThread, layout: ThreadLayout) {
  const { messageId, window } = thread
  const { items, cursor, restoring, endRestore } = layout
  const lastView = useRef<ListView | null>(null)
  const [rendered, setRendered] = useState({ firstIndex: 0, lastIndex: 0 })

  // The first, the opened and the newest message are always loaded. The window moves to the first other rendered one.
  const isPinned = (position: number) => [0, window.seedIndex, window.total - 1].includes(position)
  const [needed] = items
    .slice(rendered.firstIndex, rendered.lastIndex + 1)
    .flatMap(item => (item.kind === 'message' && !isPinned(item.index) ? item.index : []))
  const moveWindow = useEffectEvent(window.setStart)
  useEffect(() => {
    if (needed !== undefined) moveWindow(needed)
  }, [needed])

  const followed = useRef(cursor)
  useEffect(() => {
    if (followed.current === cursor) return
    followed.current = cursor
    if (!cursor?.byKey) return
    const align = layout.expandedIds.has(cursor.id ?? '') ? 'start' : 'auto'
    list.current?.scrollToIndex(itemIndexOf(items, cursor.position), { align })
  })

  const approach = useEffectEvent(({ anchor, scrolledPast }: ThreadView) => {
    const index = itemIndexOf(items, anchor)
    const top = lastView.current?.top
    if (top?.index === index && Math.abs(top.relative - scrolledPast) < 2) endRestore()
    else list.current?.scrollToIndex(index, { relative: scrolledPast })
  })
  useEffect(() => {
    if (!restoring) return undefined
    approach(restoring)
    const timers = [
      systemTime.every(RESTORE_RETRY_MS, () => approach(restoring)),
      systemTime.after(RESTORE_TIMEOUT_MS, endRestore),
    ]
    return () => timers.forEach(timer => timer.cancel())
  }, [restoring, endRestore])

  function save({ index, relative }: ListView['top']) {
    const item = items[index]
    endRestore()
    if (!item || (index === 0 && relative === 0)) return clearThreadView(messageId)
    rememberThreadView(messageId, {
      anchor: item.kind === 'fold' ? item.start : item.index,
      scrolledPast: relative,
      total: window.total,
      expanded: [...layout.expandedIds],
      revealed: layout.revealed,
    })
  }

  return function handleViewChange(view: ListView) {
    const { firstIndex, lastIndex } = view
    if (firstIndex !== rendered.firstIndex || lastIndex !== rendered.lastIndex) setRendered({ firstIndex, lastIndex })
    if (lastView.current?.isScrolling && !view.isScrolling && !restoring) save(view.top)
    lastView.current = view
  }
}
