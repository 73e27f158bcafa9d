import { measureElement, useVirtualizer, type ReactVirtualizer } from '@tanstack/react-virtual'
import {
  memo,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
  type HTMLAttributes,
  type ReactNode,
  type Ref,
} from 'react'
import { cn } from '../styles/class-names.ts'
import { ListMotionContext } from './list-motion.ts'

/** What a list shows. Every length is in pixels. */
export interface ListView {
  /** The drawn items, a few beyond the view among them. */
  readonly firstIndex: number
  readonly lastIndex: number
  /** The item at the view's top edge, and how far it is scrolled past that edge. */
  readonly top: { readonly index: number; readonly relative: number }
  readonly isScrolling: boolean
  /** Whether the whole of the last item has come into view. */
  readonly isAtEnd: boolean
}

interface ScrollToItem {
  /** "auto" scrolls no further than it must. Default: "start". */
  align?: 'start' | 'center' | 'end' | 'auto'
  /** How far an item at the start is scrolled past the edge. Default: 0. */
  relative?: number
  /** Default: "auto". */
  behavior?: 'auto' | 'smooth'
}

export interface VirtualListHandle {
  /** Brings an item into the view. False while the list isn't laid out yet. */
  scrollToIndex(index: number, options?: ScrollToItem): boolean
  scrollToOffset(offset: number, behavior?: 'auto' | 'smooth'): void
}

interface VirtualListProps {
  ref?: Ref<VirtualListHandle>
  /** Names the list. */
  ariaLabel: string
  count: number
  /** Height of an item that was never drawn. Drawn ones are measured. */
  estimatedHeight: number
  /** How far beyond the view items are drawn. Default: 200. */
  overscan?: number
  /** Keeps an item's place and state when others come and go. Default: its index. */
  itemKey?: (index: number) => string | number
  /** Renders an item. While this and `itemAttributes` stay the same functions, items are not rendered again. */
  renderItem: (index: number) => ReactNode
  /** More attributes of an item's element, for example to hide one that isn't loaded. */
  itemAttributes?: (index: number) => HTMLAttributes<HTMLDivElement>
  /** Scroll with the items, above and below them. */
  header?: ReactNode
  footer?: ReactNode
  /**
   * The element that scrolls the list, null until it is mounted. Default: the list scrolls by itself, in the height that its
   * class gives it.
   */
  scrollParent?: HTMLElement | null
  /** Called after drawing, whenever the view has changed. */
  onViewChange?: (view: ListView) => void
  className?: string
}

/** A list of any length that renders only the items near the view. */
export function VirtualList({
  ref,
  ariaLabel,
  count,
  estimatedHeight,
  overscan = 200,
  itemKey,
  renderItem,
  itemAttributes,
  header,
  footer,
  scrollParent,
  onViewChange,
  className,
}: VirtualListProps) {
  const own = useRef<HTMLDivElement>(null)
  const headerBox = useRef<HTMLDivElement>(null)
  const lastView = useRef('')
  // How far past the edge the last `scrollToIndex` puts its item. Renders pass it on, since the list goes on correcting its
  // position until the items around are measured.
  const pastEdge = useRef(0)
  const [spaceAbove, setSpaceAbove] = useState(0)

  useLayoutEffect(() => {
    const [top, scroller] = [headerBox.current, scrollParent ?? own.current]
    if (!top || !scroller) return
    const measure = () =>
      setSpaceAbove(
        Math.round(top.getBoundingClientRect().bottom - scroller.getBoundingClientRect().top + scroller.scrollTop),
      )
    const observer = new ResizeObserver(measure)
    observer.observe(top)
    // Content above the list moves it too, and is noticed by the size of the element around both.
    if (scrollParent && own.current?.parentElement) observer.observe(own.current.parentElement)
    return () => observer.disconnect()
  }, [scrollParent])

  const report = (list: ReactVirtualizer<HTMLElement, HTMLDivElement>) => {
    const view = viewOf(list)
    const text = JSON.stringify(view)
    if (!view || text === lastView.current) return
    lastView.current = text
    onViewChange?.(view)
  }

  // oxlint-disable-next-line react/incompatible-library -- nothing here is memoized on what the list returns
  const list = useVirtualizer<HTMLElement, HTMLDivElement>({
    count,
    getScrollElement: () => (scrollParent === undefined ? own.current : scrollParent),
    estimateSize: () => estimatedHeight,
    // A new item isn't measured by itself, since each would lay out the page again. The list's ResizeObserver reports the
    // heights of all at once, still before the paint.
    measureElement: (item, entry, measuring) =>
      entry
        ? measureElement(item, entry, measuring)
        : (measuring.measurementsCache[measuring.indexFromElement(item)]?.size ?? estimatedHeight),
    overscan: Math.ceil(overscan / estimatedHeight),
    scrollMargin: spaceAbove,
    scrollPaddingStart: -pastEdge.current,
    // The list places its items by itself. It renders again only for other items, or when scrolling begins or ends.
    directDomUpdates: true,
    directDomUpdatesMode: 'position',
    onChange: () => report(list),
    ...(itemKey && { getItemKey: itemKey }),
  })

  useLayoutEffect(() => report(list))

  useImperativeHandle(ref, () => ({
    scrollToIndex(index, { align = 'start', relative = 0, behavior = 'auto' } = {}) {
      if (!list.scrollRect?.height) return false
      pastEdge.current = relative
      list.setOptions({ ...list.options, scrollPaddingStart: -relative })
      list.scrollToIndex(index, { align, behavior })
      return true
    },
    scrollToOffset: (offset, behavior = 'auto') => list.scrollToOffset(offset, { behavior }),
  }))

  return (
    <div ref={own} className={cn(scrollParent === undefined && 'overflow-y-auto', className)}>
      <div ref={headerBox}>{header}</div>
      <div ref={list.containerRef} role="list" aria-label={ariaLabel} className="relative">
        <ListMotionContext value={list.isScrolling}>
          {list.getVirtualItems().map(({ key, index }) => (
            <Item key={key} measure={list.measureElement} {...{ index, count, renderItem, itemAttributes }} />
          ))}
        </ListMotionContext>
      </div>
      {footer}
    </div>
  )
}

interface ItemProps extends Pick<VirtualListProps, 'count' | 'renderItem'> {
  index: number
  measure: (element: HTMLDivElement | null) => void
  itemAttributes: VirtualListProps['itemAttributes'] | undefined
}

const Item = memo(({ index, count, measure, renderItem, itemAttributes }: ItemProps) => (
  <div
    ref={measure}
    data-index={index}
    role="listitem"
    aria-posinset={index + 1}
    aria-setsize={count}
    {...itemAttributes?.(index)}
    className="absolute inset-x-0 [contain:layout_style]"
  >
    {renderItem(index)}
  </div>
))

function viewOf(list: ReactVirtualizer<HTMLElement, HTMLDivElement>): ListView | null {
  const drawn = list.getVirtualItems()
  const [first, last] = [drawn[0], drawn.at(-1)]
  const { scrollOffset, scrollRect } = list
  if (!first || !last || scrollOffset === null || !scrollRect) return null
  const top = drawn.find(item => item.end > scrollOffset) ?? last
  return {
    firstIndex: first.index,
    lastIndex: last.index,
    top: { index: top.index, relative: Math.max(0, scrollOffset - top.start) },
    isScrolling: list.isScrolling,
    isAtEnd: last.index === list.options.count - 1 && last.end <= scrollOffset + scrollRect.height + 1,
  }
}
