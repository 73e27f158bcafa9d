import { useEffect, useRef } from 'react'
import { useContextPanelDispatch, useContextPanelState } from '../../rail/context-panel.tsx'
import type { DuplicateItem } from './duplicate-items.ts'

/** Keeps the rail on a listed item: the first at the start, and after a decision the one that took its place. */
export function useDuplicateSelection(items: readonly DuplicateItem[]): string | null {
  const rail = useContextPanelDispatch()
  const { view } = useContextPanelState().state
  const shownId = view?.type === 'duplicate' ? view.itemId : null
  const previous = useRef(items)

  useEffect(() => {
    const position = previous.current.findIndex(({ id }) => id === shownId)
    previous.current = items
    if (items.some(({ id }) => id === shownId)) return
    const next = items[Math.min(Math.max(0, position), items.length - 1)]
    if (next) rail.select({ type: 'duplicate', itemId: next.id }, 'section-default')
    else if (shownId) rail.resetSection()
  }, [items, shownId, rail])

  // Also runs when the list is hidden. Any other view belongs to the page that is shown next.
  useEffect(
    () => () => {
      if (rail.getVisibleView()?.type === 'duplicate') rail.resetSection()
    },
    [rail],
  )
  return shownId
}
