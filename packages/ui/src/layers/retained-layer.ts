import { useLayoutEffect, useRef, type RefObject } from 'react'

/**
 * A layer lies in a portal, but is hidden and shown with the view that opened it. Given to the portal's element,
 * this ref makes a layer come back as it was, without opening again, and one that was closed meanwhile not at all.
 */
export function useRetainedLayer(): RefObject<HTMLDivElement | null> {
  const portal = useRef<HTMLDivElement>(null)
  const wasHidden = useRef(false)

  useLayoutEffect(() => {
    let shown = true
    // Before the page paints, but after the layer has learnt whether it was closed while hidden.
    if (wasHidden.current) queueMicrotask(() => shown && portal.current && settle(portal.current))
    return () => {
      shown = false
      wasHidden.current = true
    }
  }, [])

  return portal
}

function settle(portal: HTMLElement): void {
  // A closed layer is removed at once when it has no closing animation to wait for.
  if (portal.querySelector(':scope > [data-closed]')) portal.style.setProperty('display', 'none', 'important')
  for (const layer of portal.querySelectorAll('.zenqo-motion-fade')) {
    for (const animation of layer.getAnimations()) animation.finish()
  }
}
