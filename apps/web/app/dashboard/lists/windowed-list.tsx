import { PlaceholderBar, PlaceholderTile } from '@zenqo/ui/loading/placeholder-shapes.tsx'
import { placeholderWidth } from '@zenqo/ui/loading/placeholder-widths.ts'
import { VirtualList, type VirtualListHandle } from '@zenqo/ui/lists/virtual-list.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useCallback, useMemo, useRef, type KeyboardEvent, type ReactNode } from 'react'
import { useVirtualWindow } from './use-virtual-window.ts'

export const WINDOW_SIZE = 120
/** The window moves in such steps, so that scrolling a little asks for nothing. */
const STEP = 60
const LEAD = 30
const ROW_HEIGHT = 64

export interface WindowedListProps<Row> {
  /** Names the list for assistive technology. */
  ariaLabel: string
  /** Names it where its place is kept. */
  name: string
  /** Those that are loaded. */
  rows: readonly Row[]
  /** Where the first of them stands in the whole list. */
  offset: number
  total: number
  /** Asks for `WINDOW_SIZE` rows from another place on. */
  onOffset: (offset: number) => void
  renderRow: (row: Row) => ReactNode
  /** Scrolls with the rows, above them. */
  header?: ReactNode
  className?: string | undefined
}

/** A list of any length, of which only the rows near the view are loaded. The arrow keys lead from row to row. */
export function WindowedList<Row extends { id: string }>({
  ariaLabel,
  name,
  rows,
  offset,
  total,
  onOffset,
  renderRow,
  header,
  className,
}: WindowedListProps<Row>) {
  const list = useRef<VirtualListHandle>(null)
  const ids = useMemo(() => rows.map(({ id }) => id), [rows])
  const place = useVirtualWindow({
    name,
    ids,
    offset,
    total,
    request: index => onOffset(Math.max(0, Math.floor((index - LEAD) / STEP) * STEP)),
    scroll: (index, relative) => list.current?.scrollToIndex(index, { relative }) ?? false,
  })
  const renderItem = useCallback(
    (index: number) => {
      const row = rows[index - offset]
      return row ? renderRow(row) : <UnloadedRow index={index} />
    },
    [rows, offset, renderRow],
  )
  // Another function makes the list work out the place of every row again.
  const itemKey = useCallback((index: number) => ids[index - offset] ?? index, [ids, offset])
  return (
    <div className="h-full" onKeyDown={moveFocus}>
      <VirtualList
        ref={list}
        ariaLabel={ariaLabel}
        count={total}
        estimatedHeight={ROW_HEIGHT}
        itemKey={itemKey}
        renderItem={renderItem}
        header={header}
        onViewChange={({ top }) => place.observe(top.index, top.relative)}
        className={cn('h-full py-2', className)}
      />
    </div>
  )
}

export const UnloadedRow = ({ index }: { index: number }) => (
  <div aria-hidden="true" className="mx-3 flex h-16 items-center gap-3.5 px-3">
    <PlaceholderTile size={40} />
    <div className="flex flex-col gap-2.5">
      <PlaceholderBar width={placeholderWidth('inboxSender', index)} />
      <PlaceholderBar width={placeholderWidth('inboxPreview', index)} tone="secondary" size="meta" />
    </div>
  </div>
)

const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, j: 1, ArrowUp: -1, k: -1 }

function moveFocus(event: KeyboardEvent<HTMLElement>) {
  const step = STEPS[event.key]
  if (!step || event.metaKey || event.ctrlKey || event.altKey) return
  const actions = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-row-primary-action]')]
  const next = actions[actions.indexOf(event.target as HTMLElement) + step]
  if (!next || !actions.includes(event.target as HTMLElement)) return
  event.preventDefault()
  next.focus()
}
