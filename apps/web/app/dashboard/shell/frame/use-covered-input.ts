import { useLayoutEffect, useState } from 'react'
import { createFocusKeeper } from '../../navigation/keep-focus.ts'
import { useLatest } from '../../navigation/use-latest.ts'

/** The pages, the rail, what they have opened, and the places around them that have the focus when nothing else has it. */
const isCoveredPlace = (target: EventTarget | null) =>
  target instanceof Element &&
  (target === document.body || target.closest('main, [data-rail-class]') !== null || !target.checkVisibility())

/** While the pages are covered, no key acts on them. Afterwards the focus is where it was. */
export function useCoveredInput(isCovered: boolean): void {
  const latest = useLatest(isCovered)
  // A layout effect, so that this comes before the shortcuts of the pages, which ordinary effects add.
  useLayoutEffect(() => {
    function stop(event: KeyboardEvent) {
      if (!latest.current || event.key === 'Tab' || !isCoveredPlace(event.target)) return
      event.stopImmediatePropagation()
      // The browser would scroll what is covered. With these keys come the commands of the application's menu.
      if (!event.metaKey && !event.ctrlKey) event.preventDefault()
    }
    window.addEventListener('keydown', stop, true)
    return () => window.removeEventListener('keydown', stop, true)
  }, [latest])

  const [keepFocus] = useState(createFocusKeeper)
  useLayoutEffect(() => (isCovered ? undefined : keepFocus(document.body)), [isCovered, keepFocus])
}
