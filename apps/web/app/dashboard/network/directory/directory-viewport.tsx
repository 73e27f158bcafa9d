/*
 * Draws a directory as a virtual list whose rows hold one to three cards. The loaded items first
 * pass through `useSteadyWindow`, and its result, not the props, decides what is drawn. The list
 * reports its position to `useVirtualWindow`, which is given `onRangeChange` to request other rows
 * and a function to scroll the list. Cards with an open layer change a count through the context,
 * and that count tells the steady window that the cards are in use.
 */
import { useDeviceAppearance } from '@zenqo/ui/appearance/device-appearance-provider.tsx'
import { useMediaQuery } from '@zenqo/ui/appearance/use-media-query.ts'
import { VirtualList, type VirtualListHandle } from '@zenqo/ui/lists/virtual-list.tsx'
import { type Dispatch, type ReactNode, type SetStateAction, useCallback, useMemo, useRef, useState } from 'react'
import { useSteadyWindow } from '../../lists/use-steady-window.ts'
import { useVirtualWindow } from '../../lists/use-virtual-window.ts'
import { OpenOnCardsContext } from './held-cards.ts'

const CELL_HEIGHT_PX = { default: 184, large: 216 }
const GAP_PX = 12
const OVERSCAN_PX = 180

export interface DirectoryViewportProps<Item> {
  name: 'Contacts' | 'Companies'
  /** The rows that are loaded, from index `offset` on. */
  items: readonly Item[]
  offset: number
  total: number
  /** Asks for the rows around an index. */
  onRangeChange: (index: number) => void
  /** Must stay the same function, or every card renders again. */
  renderCard: (item: Item) => ReactNode
}

/**
 * Each matching query adds a column: one below 768 px, two from there on and three from 1024 px.
 */
const useColumns = () => 1 + Number(useMediaQuery('(min-width: 768px)')) + Number(useMediaQuery('(min-width: 1024px)'))

/** A grid as long as the whole directory, of which only the rows near the view are rendered. */
export function DirectoryViewport<Item extends { id: string }>(props: DirectoryViewportProps<Item>) {
  const { name, onRangeChange, renderCard } = props
  const [openCount, setOpenCount] = useState(0)
  const { items, offset, total, keepStill, pointerHandlers } = useSteadyWindow(props, { isInUse: openCount > 0 })
  // Must keep its identity, because `useHeldCards` has it as an effect dependency: a new function
  // would make each open card leave the count and join it again.
  const countOpen: Dispatch<SetStateAction<number>> = useCallback(
    count => {
      setOpenCount(count)
      // After a note, the next click is often on the same card.
      keepStill()
    },
    [keepStill],
  )
  const list = useRef<VirtualListHandle>(null)
  const columns = useColumns()
  // The gap under a row is part of its height: 184 + 12 = 196 px, or 216 + 12 = 228 px with large
  // text. The list's estimate and the row's style share this number and have to agree.
  const rowHeight = CELL_HEIGHT_PX[useDeviceAppearance().textSize === 'large' ? 'large' : 'default'] + GAP_PX
  const ids = useMemo(() => items.map(({ id }) => id), [items])
  const place = useVirtualWindow({
    name: `network.${name}`,
    ids,
    offset,
    total,
    staysAtTop: true,
    request: onRangeChange,
    // The window counts items but the list counts rows: with three columns, item 62 is in row 20.
    // Without a mounted list the answer is false.
    scroll: (index, relative) => list.current?.scrollToIndex(Math.floor(index / columns), { relative }) ?? false,
  })

  const renderRow = useCallback(
    (row: number) => {
      const first = row * columns
      // The last row can be short: with 61 items in three columns, row 20 starts at item 60 and
      // gets min(3, 1) = 1 cell.
      const cells = Array.from({ length: Math.min(columns, total - first) }, (_, column) => {
        // `items` starts at `offset`, so item 57 with an offset of 60 reads index -3. That is
        // undefined, as is an index past the end, and both become placeholders that keep the grid
        // at its full length.
        const item = items[first + column - offset]
        if (!item)
          return (
            <div key={`${name}:${first + column}`} aria-hidden="true" className="rounded-lg border border-hairline" />
          )
        // The position counts from 1 through the whole directory, so a screen reader isn't told
        // the place within the loaded window.
        return (
          <div key={item.id} role="listitem" aria-posinset={first + column + 1} aria-setsize={total}>
            {renderCard(item)}
          </div>
        )
      })
      const gridTemplate = `minmax(0, 1fr) / repeat(${columns}, minmax(0, 1fr))`
      return (
        <div
          className="grid px-4"
          style={{ height: rowHeight, gap: GAP_PX, paddingBottom: GAP_PX, gridTemplate }}
          {...pointerHandlers}
        >
          {cells}
        </div>
      )
    },
    [name, items, offset, total, columns, rowHeight, renderCard, pointerHandlers],
  )

  return (
    <OpenOnCardsContext value={countOpen}>
      <VirtualList
        ref={list}
        ariaLabel={`${name} directory`}
        count={Math.ceil(total / columns)}
        estimatedHeight={rowHeight}
        overscan={OVERSCAN_PX}
        renderItem={renderRow}
        itemAttributes={layoutOnly}
        onViewChange={({ top }) => place.observe(top.index * columns, top.relative)}
        className="max-h-[2400px] min-h-0 flex-1 pb-1"
      />
    </OpenOnCardsContext>
  )
}

/** The cards are the list's items; a row is only layout. */
const layoutOnly = () => ({ role: 'none', 'aria-posinset': undefined, 'aria-setsize': undefined })
