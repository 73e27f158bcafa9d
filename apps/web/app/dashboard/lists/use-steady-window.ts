import { systemTime, type Timer } from '@zenqo/contracts/time.ts'
import { countOwnChanges, hasOwnChangeSince } from '@zenqo/hooks/local-actions/own-changes.ts'
import { useCallback, useMemo, useRef, useState } from 'react'
import { holdPlaces, type LoadedWindow } from './place/hold-places.ts'

/** A row is read before it is clicked. */
const STILL_MS = 5000

interface SteadyWindowOptions<Item> {
  /** Whether something is open on a row. */
  isInUse?: boolean
  /** See `holdPlaces`. */
  keepGone?: (item: Item) => Item | undefined
  /** The id of the stored row behind an item. Default: the item's own. */
  rowId?: (item: Item) => string
}

/**
 * Keeps the rows in their places while the pointer moves over them or clicks them, or while they are in use. Otherwise rows
 * that arrive would bring another one under a click that is on its way. What the user does here shows at once.
 * `pointerHandlers` are for the list's element.
 */
export function useSteadyWindow<Item extends { id: string }>(
  { items, offset, total }: LoadedWindow<Item>,
  { isInUse = false, keepGone, rowId = ({ id }) => id }: SteadyWindowOptions<Item> = {},
) {
  const [{ latest, shown, ownChanges }, setWindow] = useState(() => {
    const first: LoadedWindow<Item> = { items, offset, total }
    return { latest: first, shown: first, ownChanges: countOwnChanges() }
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
    const isOwn = (item: Item) => hasOwnChangeSince(rowId(item), ownChanges)
    setWindow(
      isHeld
        ? { latest: next, shown: holdPlaces(shown, next, { isOwn, keepGone }), ownChanges }
        : { latest: next, shown: next, ownChanges: countOwnChanges() },
    )
  }
  return { ...shown, isHeld, keepStill, pointerHandlers, onPointerLeave }
}
