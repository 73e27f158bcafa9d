import type { Stop } from '@zenqo/contracts/time.ts'

/** Whether the element with the focus went out of sight, so that the next key would lead anywhere. */
export const isFocusLost = (): boolean =>
  document.activeElement === document.body || document.activeElement?.checkVisibility() === false

/** To call whenever a view is shown: it gives the focus back to where it was in there when the view was hidden. */
export function createFocusKeeper() {
  let left: HTMLElement | null = null
  return (view: HTMLElement): Stop => {
    if (left && isFocusLost()) left.focus({ preventScroll: true })
    return () => {
      const { activeElement } = document
      left = activeElement instanceof HTMLElement && view.contains(activeElement) ? activeElement : null
    }
  }
}
