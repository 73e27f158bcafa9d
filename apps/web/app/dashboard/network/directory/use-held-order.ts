import { systemTime, type Timer } from '@zenqo/contracts/time.ts'
import { useEffect, useMemo, useRef, useState } from 'react'

/** After this long without a movement, the user isn't aiming at a card. */
const AIMING_MS = 1000

interface Window<Item> {
  items: readonly Item[]
  offset: number
  total: number
}

/**
 * Keeps the cards in their places while the pointer moves over them: a person who has just arrived would take the place
 * under it, and get the note that is meant for somebody else. What the cards show stays current.
 */
export function useHeldOrder<Item extends { id: string }>({ items, offset, total }: Window<Item>) {
  const [held, setHeld] = useState<Window<Item> | null>(null)
  const release = useRef<Timer>(null)
  useEffect(() => () => release.current?.cancel(), [])
  // Another offset is where the user has scrolled to.
  const order = held?.offset === offset ? held : null
  const shown = useMemo(() => {
    if (!order) return { items, offset, total }
    const latest = new Map(items.map(item => [item.id, item]))
    return { ...order, items: order.items.map(item => latest.get(item.id) ?? item) }
  }, [order, items, offset, total])
  function handlePointerMove() {
    if (!order) setHeld({ items, offset, total })
    release.current?.cancel()
    release.current = systemTime.after(AIMING_MS, () => setHeld(null))
  }
  return { shown, handlePointerMove }
}
