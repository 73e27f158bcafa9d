import { useLayoutEffect, useRef } from 'react'
import { returnFocus } from '../../navigation/keep-focus.ts'
import { useLatest } from '../../navigation/use-latest.ts'

const EVENTS = ['keydown', 'pointerdown', 'mousedown', 'click'] as const

/** The page, the rail, what they have opened, and the places around them that take the focus when nothing else has it. */
const isCoveredPlace = (target: EventTarget | null) =>
  target instanceof Element &&
  (target.matches('html, body') || target.closest('main, [data-rail-class]') !== null || !target.checkVisibility())

/** While the pages are covered, no key and no click acts on them. Afterwards the focus is where it was. */
export function useCoveredInput(isCovered: boolean): void {
  const latest = useLatest(isCovered)
  // A layout effect, so that this comes before the shortcuts of the pages, which ordinary effects add.
  useLayoutEffect(() => {
    const controller = new AbortController()
    const options = { capture: true, signal: controller.signal }
    function stop(event: Event) {
      const movesFocus = event instanceof KeyboardEvent && event.key === 'Tab'
      if (latest.current && !movesFocus && isCoveredPlace(event.target)) event.stopImmediatePropagation()
    }
    for (const type of EVENTS) window.addEventListener(type, stop, options)
    return () => controller.abort()
  }, [latest])

  const left = useRef<HTMLElement | null>(null)
  useLayoutEffect(() => {
    const { activeElement } = document
    if (!isCovered) {
      if (left.current) returnFocus(left.current)
      left.current = null
    } else if (activeElement instanceof HTMLElement && isCoveredPlace(activeElement)) {
      left.current = activeElement
      activeElement.blur()
    }
  }, [isCovered])
}
