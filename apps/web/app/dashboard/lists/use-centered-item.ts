import type { VirtualListHandle } from '@zenqo/ui/lists/virtual-list.tsx'
import { type RefObject, useEffect } from 'react'

/** Scrolls an item of a virtual list to the centre, as soon as the list is laid out. Null leaves the list alone. */
export function useCenteredItem(list: RefObject<VirtualListHandle | null>, index: number | null): void {
  useEffect(() => {
    if (index === null) return
    let frame = requestAnimationFrame(function center() {
      if (!list.current?.scrollToIndex(index, { align: 'center' })) frame = requestAnimationFrame(center)
    })
    return () => cancelAnimationFrame(frame)
  }, [list, index])
}
