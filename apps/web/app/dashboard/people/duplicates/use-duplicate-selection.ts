import { useEffect, useRef } from 'react'
import { useContextPanelDispatch, useContextPanelState } from '../../rail/context-panel.tsx'
import type { DuplicateItem } from './duplicate-items.ts'

/**
 * Keeps the rail on a listed item: the first at the start, and after a decision the one that took its place. When the
 * decided item comes back, since that failed or was undone, the rail returns to it: the user is about to decide it again.
 */
export function useDuplicateSelection(items: readonly DuplicateItem[]): string | null {
  const rail = useContextPanelDispatch()
  const { view } = useContextPanelState().state
  const shownId = view?.type === 'duplicate' ? view.itemId : null
  const previous = useRef(items)
  const decidedId = useRef<string | null>(null)
  const isChosen = view?.type === 'duplicate' && view.isChosen === true

  useEffect(() => {
    const position = previous.current.findIndex(({ id }) => id === shownId)
    previous.current = items
    const isListed = (itemId: string | null) => items.some(({ id }) => id === itemId)
    const returned = !isChosen && isListed(decidedId.current) ? decidedId.current : null
    if (returned) decidedId.current = null
    else if (isListed(shownId)) return
    else decidedId.current = shownId
    const next = returned ? { id: returned } : items[Math.min(Math.max(0, position), items.length - 1)]
    if (next) rail.select({ type: 'duplicate', itemId: next.id }, 'section-default')
    else if (shownId) rail.resetSection()
  }, [items, shownId, isChosen, rail])

  // Also runs when the list is hidden. Any other view belongs to the page that is shown next.
  useEffect(
    () => () => {
      if (rail.getVisibleView()?.type === 'duplicate') rail.resetSection()
    },
    [rail],
  )
  return shownId
}
