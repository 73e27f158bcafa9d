import type { Stop } from '@zenqo/contracts/time.ts'

/** Whether no control has the focus: it went out of sight, or only the page around it has the focus. */
export const isFocusLost = (): boolean =>
  document.activeElement?.matches('body, main') === true || document.activeElement?.checkVisibility() === false

/**
 * To call while what has the focus is about to go: once it has gone, the focus returns to this element, or to the page
 * when that has gone too. Does nothing when the focus has moved on by itself.
 */
export function returnFocus(to: Element | null): void {
  // React takes the element out of the page after the handler or the effect that calls this.
  queueMicrotask(() => {
    if (!isFocusLost()) return
    const canReturn = to instanceof HTMLElement && to !== document.body && to.checkVisibility()
    const target = canReturn ? to : document.querySelector<HTMLElement>('main')
    target?.focus({ preventScroll: true })
  })
}

const CONTAINERS = 'main, [data-rail-class]'
/** The menus and dialogs of a mail's window are not inside it. */
const LAYERS =
  '[role=dialog], [role=menu], [role=listbox], [data-draft-pills], [data-compose-toasts], [data-sonner-toaster]'
let underneath: Element | null = null
globalThis.window?.addEventListener('focusin', ({ target }) => {
  const element = target as Element
  if (!element.matches(CONTAINERS) && !element.closest(LAYERS)) underneath = element
})

/**
 * `returnFocus` for a mail's window, its pill or a toast: to where the user was in the page underneath. One can open the
 * other, and has gone by the time that the other closes.
 */
export const returnFocusUnderneath = (): void => returnFocus(underneath)

/** To call when a button is pressed that its own work removes: the focus moves to the rail or the page around it. */
export const parkFocus = (): void =>
  document.activeElement?.closest<HTMLElement>('[data-rail-class], main')?.focus({ preventScroll: true })

/** Where the user writes in edited HTML. A text field keeps its caret by itself. */
export function caretIn(element: HTMLElement): Range | null {
  const selection = getSelection()
  return element.isContentEditable && selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : null
}

export function putCaret(caret: Range) {
  const selection = getSelection()
  selection?.removeAllRanges()
  selection?.addRange(caret)
}

/** To call whenever a view is shown: it gives the focus back to where it was in there when the view was hidden. */
export function createFocusKeeper() {
  let left: { element: HTMLElement; caret: Range | null } | null = null
  return (view: HTMLElement): Stop => {
    if (left && isFocusLost()) {
      left.element.focus({ preventScroll: true })
      if (left.caret) putCaret(left.caret)
    }
    return () => {
      const { activeElement: element } = document
      left = element instanceof HTMLElement && view.contains(element) ? { element, caret: caretIn(element) } : null
    }
  }
}
