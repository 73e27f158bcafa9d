import { systemTime, type Timer } from '@zenqo/contracts/time.ts'
import { useCallback, useRef, useState } from 'react'

const STILL_MS = 1000

interface LoadedWindow<Item> {
  items: readonly Item[]
  offset: number
}

/**
 * Keeps the rows in their places while the pointer moves over them. Otherwise rows that arrive would bring another one
 * under a click that is on its way. A window for another part of the list is shown at once.
 */
export function useSteadyWindow<Item>({ items, offset }: LoadedWindow<Item>) {
  const [shown, setShown] = useState<LoadedWindow<Item>>({ items, offset })
  const [isPointing, setPointing] = useState(false)
  const still = useRef<Timer>(null)
  const onPointerMove = useCallback(() => {
    still.current?.cancel()
    still.current = systemTime.after(STILL_MS, () => setPointing(false))
    setPointing(true)
  }, [])
  if (shown.offset !== offset || (shown.items !== items && !isPointing)) setShown({ items, offset })
  return { ...shown, onPointerMove }
}
