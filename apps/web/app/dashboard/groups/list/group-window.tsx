import { VirtualList, type VirtualListHandle } from '@zenqo/ui/lists/virtual-list.tsx'
import { PlaceholderBar, PlaceholderTile } from '@zenqo/ui/loading/placeholder-shapes.tsx'
import { placeholderWidth } from '@zenqo/ui/loading/placeholder-widths.ts'
import { type KeyboardEvent, type ReactNode, useCallback, useId, useMemo, useRef } from 'react'
import { useVirtualWindow } from '../../lists/use-virtual-window.ts'
import { windowOffset } from '../../lists/window-offset.ts'
import { shortcutKey } from '../../shell-signals/shortcut-key.ts'

export const GROUP_WINDOW_SIZE = 120
const ROW_HEIGHT = 64
const OVERSCAN = 192
const MAX_HEIGHT = 560

export interface GroupWindowProps<Row> {
  ariaLabel: string
  /** The key under which the scroll position is saved. Default: unique to this instance. */
  name?: string
  /** The loaded rows. */
  rows: readonly Row[]
  /** The index of the first loaded row in the whole list. */
  offset: number
  total: number
  /** Asks for `GROUP_WINDOW_SIZE` rows from another offset. */
  onOffset: (offset: number) => void
  rowKey: (row: Row) => string
  renderRow: (row: Row) => ReactNode
  /** Null until the element exists. Default: the list scrolls by itself. */
  scrollParent?: HTMLElement | null
}

/** A list of any length, of which only the rows near the view are loaded. The arrow keys move from row to row. */
export function GroupWindow<Row>(props: GroupWindowProps<Row>) {
  const { ariaLabel, name, rows, offset, total, onOffset, rowKey, renderRow, scrollParent } = props
  const list = useRef<VirtualListHandle>(null)
  const instanceName = useId()
  const ids = useMemo(() => rows.map(rowKey), [rows, rowKey])
  const place = useVirtualWindow({
    name: name ?? instanceName,
    ids,
    offset,
    total,
    staysAtTop: true,
    request: index => onOffset(windowOffset(index)),
    scroll(index, relative) {
      if (index > 0 || relative > 0) return list.current?.scrollToIndex(index, { relative }) ?? false
      // Aligning the first row with the edge would scroll away what stands above the list.
      list.current?.scrollToOffset(0)
      return list.current !== null
    },
  })
  const renderItem = useCallback(
    (index: number) => {
      const row = rows[index - offset]
      return row ? renderRow(row) : <UnloadedRow index={index} />
    },
    [rows, offset, renderRow],
  )
  // A new function makes the virtualizer compute every row's position again.
  const itemKey = useCallback((index: number) => ids[index - offset] ?? index, [ids, offset])
  const scrollsItself = scrollParent === undefined
  const ownHeight = Math.min(MAX_HEIGHT, Math.max(1, total) * ROW_HEIGHT)
  const items = (
    <VirtualList
      ref={list}
      ariaLabel={ariaLabel}
      count={total}
      estimatedHeight={ROW_HEIGHT}
      overscan={OVERSCAN}
      itemKey={itemKey}
      renderItem={renderItem}
      onViewChange={({ top }) => place.observe(top.index, top.relative)}
      {...(scrollsItself ? { className: 'h-full' } : { scrollParent })}
    />
  )
  return (
    <div style={scrollsItself ? { height: ownHeight, maxHeight: '100%' } : undefined} onKeyDown={moveFocus}>
      {items}
    </div>
  )
}

const UnloadedRow = ({ index }: { index: number }) => (
  <div role="status" aria-label="Loading rows" className="flex h-16 items-center gap-3.5 px-6">
    <PlaceholderTile size={40} />
    <div className="flex flex-col gap-2.5">
      <PlaceholderBar width={placeholderWidth('inboxSender', index)} />
      <PlaceholderBar width={placeholderWidth('inboxPreview', index)} tone="secondary" size="meta" />
    </div>
  </div>
)

const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, j: 1, ArrowUp: -1, k: -1 }
const ROW_BUTTONS = '[data-row-primary-action], [role="checkbox"]:enabled'

function moveFocus(event: KeyboardEvent<HTMLElement>) {
  const step = STEPS[shortcutKey(event)]
  if (!step || event.metaKey || event.ctrlKey || event.altKey) return
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>(ROW_BUTTONS)]
  const current = buttons.indexOf(event.target as HTMLElement)
  const next = buttons[current + step]
  if (current < 0 || !next) return
  event.preventDefault()
  next.focus()
}
