import { systemTime, type Timer } from '@zenqo/contracts/time.ts'
import { useCallback, useRef, useState } from 'react'

const STILL_MS = 1000

interface LoadedWindow<Item> {
  items: readonly Item[]
  offset: number
  total: number
}

/**
 * Keeps the rows in their places while the pointer moves over them. Otherwise rows that arrive would bring another one
 * under a click that is on its way. A window for another part of the list is shown at once.
 */
export function useSteadyWindow<Item>({ items, offset, total }: LoadedWindow<Item>) {
  const [shown, setShown] = useState<LoadedWindow<Item>>({ items, offset, total })
  const [isPointing, setPointing] = useState(false)
  const still = useRef<Timer>(null)
  const onPointerMove = useCallback(() => {
    still.current?.cancel()
    // Not in an effect, which would end with a list that is hidden: that would come back with its old rows.
    still.current = systemTime.after(STILL_MS, () => setPointing(false))
    setPointing(true)
  }, [])
  const isNews = shown.items !== items || shown.total !== total
  if (shown.offset !== offset || (isNews && !isPointing)) setShown({ items, offset, total })
  return { ...shown, onPointerMove }
}
