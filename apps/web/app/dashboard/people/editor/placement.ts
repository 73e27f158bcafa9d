import { useLayoutEffect, useState, type CSSProperties, type RefObject } from 'react'

const MAX_WIDTH_PX = 560
const MARGIN_PX = 24

/** Centres the dialog over the anchor, just below its top, and keeps it inside the window. */
function placeAgainst(
  anchor: Pick<DOMRect, 'top' | 'left' | 'width'>,
  view: { innerWidth: number; innerHeight: number },
) {
  const top = Math.max(MARGIN_PX, Math.min(anchor.top + 40, view.innerHeight - 120))
  const width = Math.min(
    MAX_WIDTH_PX,
    anchor.width - (view.innerWidth < 640 ? 24 : 40),
    view.innerWidth - 2 * MARGIN_PX,
  )
  const centered = anchor.left + (anchor.width - width) / 2
  const left = Math.max(MARGIN_PX, Math.min(centered, view.innerWidth - width - MARGIN_PX))
  return { top, left, width, maxHeight: view.innerHeight - top - MARGIN_PX }
}

/** Undefined without an anchor: the dialog then stays in the middle of the window. */
export function usePlacement(anchorRef: RefObject<HTMLElement | null> | undefined): CSSProperties | undefined {
  const [placement, setPlacement] = useState<CSSProperties>()
  useLayoutEffect(() => {
    const anchor = anchorRef?.current
    if (!anchor) return
    function place() {
      const box = anchor!.getBoundingClientRect()
      if (box.width > 0) setPlacement({ ...placeAgainst(box, window), margin: 0 })
    }
    const observer = new ResizeObserver(place)
    observer.observe(anchor)
    window.addEventListener('resize', place)
    return () => {
      observer.disconnect()
      window.removeEventListener('resize', place)
    }
  }, [anchorRef])
  return placement
}
