import { useLayoutEffect } from 'react'
import { returnFocus } from '../../navigation/keep-focus.ts'

/** When the window closes, the focus goes back to where it was before. */
export function useFocusReturn(isOpen: boolean) {
  useLayoutEffect(() => {
    if (!isOpen) return undefined
    const opener = document.activeElement
    return () => returnFocus(opener)
  }, [isOpen])
}
