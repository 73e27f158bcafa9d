import { createContext, use, useState } from 'react'

/** Whether the long list around a view is being scrolled. */
export const ListMotionContext = createContext(false)

/** False for what came into view while its list was moving, until the list stands still: then it can be drawn whole. */
export function useIsSettled(): boolean {
  const isMoving = use(ListMotionContext)
  const [settled, setSettled] = useState(!isMoving)
  if (!settled && !isMoving) setSettled(true)
  return settled
}
