import { useCallback, useMemo, useState } from 'react'
import type { ThreadWindow } from '../../mailbox/use-mailbox-thread.ts'
import { foldThread, itemIndexOf, type PositionRange, type ThreadFold } from './fold-thread.ts'
import { recallThreadView, type ThreadView } from './thread-view-memory.ts'
import type { ShownThread } from './use-shown-thread.ts'

export type ThreadLayout = ReturnType<typeof useThreadLayout>

/** The id keeps it on its message while older ones arrive; the position, while that message isn't loaded. */
interface Cursor {
  position: number
  id: string | undefined
  /** Keys bring the message into view; a click must not scroll it away under the pointer. */
  byKey: boolean
}

/** So many earlier messages open with the opened one, even if all of them are unread. */
const FEW_MESSAGES = 5

function toggled(ids: ReadonlySet<string>, id: string): ReadonlySet<string> {
  const next = new Set(ids)
  if (next.has(id)) next.delete(id)
  else next.add(id)
  return next
}

/** Every id that the window has held. Without them, open messages that it leaves would fold and shift the list. */
function useSeenIds({ ids, total }: ThreadWindow): ThreadWindow['ids'] {
  const [seen, setSeen] = useState({ ids, total, all: ids })
  if (seen.ids === ids) return seen.all
  const all = seen.total === total ? new Map([...seen.all, ...ids]) : ids
  setSeen({ ids, total, all })
  return all
}

/** Which messages are open or folded away, and where the keyboard cursor is. It rests on the newest until moved. */
export function useThreadLayout({ messageId: openId, messages, window, isPrepared }: ShownThread) {
  const { total } = window
  const seenIds = useSeenIds(window)
  const [expandedIds, setExpandedIds] = useState<ReadonlySet<string>>(() => new Set([openId]))
  const [detailIds, setDetailIds] = useState<ReadonlySet<string>>(() => new Set())
  const [revealed, setRevealed] = useState<readonly PositionRange[]>([])
  const [cursor, setCursor] = useState<Cursor | null>(null)

  const open = (ids: readonly string[]) => setExpandedIds(expanded => new Set([...expanded, ...ids]))
  const opened = messages.findIndex(({ row }) => row.id === openId)
  const before = messages.slice(0, Math.max(opened, 0))
  const unread = before.filter(({ row }) => !row.isRead && !expandedIds.has(row.id))
  // Where all earlier messages of a long thread are unread, the user has marked them so, and knows them.
  const isMarkedUnread = before.length > FEW_MESSAGES && before.every(({ row }) => !row.isRead)
  if (unread.length > 0 && !isMarkedUnread) open(unread.map(({ row }) => row.id))

  const [restore, setRestore] = useState<ThreadView | 'waiting' | 'done'>('waiting')
  const recalled = restore === 'waiting' && !isPrepared && recallThreadView(openId, total)
  if (recalled) {
    setRestore(recalled)
    open(recalled.expanded)
    setRevealed([...revealed, ...recalled.revealed])
  }

  const items = useMemo(
    () => foldThread({ total, revealed, isOpen: position => expandedIds.has(seenIds.get(position) ?? '') }),
    [total, revealed, expandedIds, seenIds],
  )
  const positionOf = (id: string | undefined) => [...window.ids].find(([, loadedId]) => loadedId === id)?.[0]
  const cursorPosition = positionOf(cursor?.id) ?? Math.min(cursor?.position ?? total, total - 1)
  const reveal = ({ start, end }: ThreadFold) => setRevealed(ranges => [...ranges, [start, end]])

  return {
    items,
    seenIds,
    expandedIds,
    detailIds,
    revealed,
    /** Null until the user moves it. */
    cursor,
    cursorId: window.ids.get(cursorPosition),
    /** The remembered view, until the list has scrolled there. */
    restoring: typeof restore === 'string' ? null : restore,
    endRestore: useCallback(() => setRestore('done'), []),
    reveal,
    toggleExpanded: (id: string) => setExpandedIds(ids => toggled(ids, id)),
    toggleDetails: (id: string) => setDetailIds(ids => toggled(ids, id)),
    toggleAll() {
      const loaded = [...window.ids.values()]
      setExpandedIds(new Set(loaded.every(id => expandedIds.has(id)) ? [] : [...expandedIds, ...loaded]))
    },
    focusMessageId(id: string) {
      const position = positionOf(id)
      // While there is no cursor, `cursorPosition` is the newest message's, which can still get one.
      const isUnderCursor = cursor !== null && position === cursorPosition
      if (position !== undefined && !isUnderCursor) setCursor({ position, id, byKey: false })
    },
    /** Moves the cursor back to the newest message. */
    restCursor: useCallback(() => setCursor(null), []),
    /** Opens a fold that the cursor enters. */
    moveCursor(step: 1 | -1) {
      const position = Math.max(0, Math.min(cursorPosition + step, total - 1))
      const item = items[itemIndexOf(items, position)]
      if (item?.kind === 'fold') reveal(item)
      setCursor({ position, id: window.ids.get(position), byKey: true })
    },
  }
}
