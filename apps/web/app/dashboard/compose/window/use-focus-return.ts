import { useLayoutEffect } from 'react'
import { isFocusLost } from '../../navigation/keep-focus.ts'

/** When the window closes, the focus goes back to where it was before, unless it has moved on by itself. */
export function useFocusReturn(isOpen: boolean) {
  useLayoutEffect(() => {
    if (!isOpen) return undefined
    const opener = document.activeElement
    return () =>
      // By then the window is out of the page.
      queueMicrotask(() => {
        if (!isFocusLost()) return
        const canReturn = opener instanceof HTMLElement && opener !== document.body && opener.checkVisibility()
        const target = canReturn ? opener : document.querySelector<HTMLElement>('main')
        target?.focus({ preventScroll: true })
      })
  }, [isOpen])
}
