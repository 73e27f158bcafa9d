import { systemTime, type Timer } from '@zenqo/contracts/time.ts'
import { useCallback, useMemo, useRef, useState } from 'react'
import { holdPlaces, type LoadedWindow } from './place/hold-places.ts'

/** A row is read before it is clicked. */
const STILL_MS = 5000

/**
 * Keeps the rows in their places while the pointer moves over them or clicks them, or while they are in use. Otherwise rows
 * that arrive would bring another one under a click that is on its way. `pointerHandlers` are for the list's element.
 */
export function useSteadyWindow<Item extends { id: string }>(
  { items, offset, total }: LoadedWindow<Item>,
  isInUse = false,
  keepGone?: (item: Item) => Item | undefined,
) {
  const [{ latest, shown }, setWindow] = useState(() => {
    const first: LoadedWindow<Item> = { items, offset, total }
    return { latest: first, shown: first }
  })
  const [isPointing, setPointing] = useState(false)
  const still = useRef<Timer>(null)
  const keepStill = useCallback(() => {
    still.current?.cancel()
    // Not in an effect, which would end with a list that is hidden: that would come back with its old rows.
    still.current = systemTime.after(STILL_MS, () => setPointing(false))
    setPointing(true)
  }, [])
  const onPointerLeave = useCallback(() => setPointing(false), [])
  const pointerHandlers = useMemo(() => ({ onPointerMove: keepStill, onPointerDownCapture: keepStill }), [keepStill])
  const isHeld = isPointing || isInUse
  const isNews = latest.items !== items || latest.offset !== offset || latest.total !== total
  if (isNews || (shown !== latest && !isHeld)) {
    const next = { items, offset, total }
    setWindow({ latest: next, shown: isHeld ? holdPlaces(shown, next, keepGone) : next })
  }
  return { ...shown, isHeld, keepStill, pointerHandlers, onPointerLeave }
}
