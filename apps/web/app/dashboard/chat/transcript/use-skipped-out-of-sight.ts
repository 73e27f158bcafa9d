import { useEffect, useLayoutEffect, useRef, useState } from 'react'

/** For the element with the hook's ref. The margin is for controls and focus rings that reach beyond it. */
export const SKIPPED_OUT_OF_SIGHT = '[contain-intrinsic-block-size:auto_500px] [overflow-clip-margin:32px]'

/**
 * While the element is out of sight, the browser neither styles nor paints what is in it, and takes the height that it
 * had last. To keep the thread from jumping, it is laid out once after each render and each change of its width.
 */
export function useSkippedOutOfSight(isEnabled: boolean) {
  const ref = useRef<HTMLDivElement>(null)
  const [, setWidth] = useState(0)
  useEffect(() => {
    const observer = new ResizeObserver(([entry]) => setWidth(entry!.contentRect.width))
    observer.observe(ref.current!)
    return () => observer.disconnect()
  }, [])

  useLayoutEffect(() => {
    const { style } = ref.current!
    style.contentVisibility = 'visible'
    if (!isEnabled) return
    // The browser notes the height at the end of the first frame.
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => (style.contentVisibility = 'auto'))
    })
    return () => cancelAnimationFrame(frame)
  })
  return ref
}
