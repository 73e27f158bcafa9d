import type { Stop } from '@zenqo/contracts/time.ts'

/** Whether no control has the focus: it went out of sight, or only the page around it has the focus. */
export const isFocusLost = (): boolean =>
  document.activeElement?.matches('body, main') === true || document.activeElement?.checkVisibility() === false

/** Edited HTML has its caret at the start whenever it gets the focus. A text field keeps it by itself. */
const carets = new WeakMap<Element, Range>()
function noteCaret(element: Element) {
  const selection = getSelection()
  const isWriting = element instanceof HTMLElement && element.isContentEditable && selection?.rangeCount
  if (isWriting) carets.set(element, selection.getRangeAt(0).cloneRange())
}
globalThis.window?.addEventListener('focusout', ({ target }) => noteCaret(target as Element), true)

/** Focuses it where the user last wrote. An editor that was made again since has its caret at the end. */
export function focusAgain(element: HTMLElement): void {
  element.focus({ preventScroll: true })
  const selection = element.isContentEditable && getSelection()
  if (!selection) return
  const caret = carets.get(element)
  selection.selectAllChildren(element)
  selection.collapseToEnd()
  if (!caret || !element.contains(caret.startContainer)) return
  selection.removeAllRanges()
  selection.addRange(caret)
}

const CONTAINERS = 'main, [data-rail-class]'
/** The menus and dialogs of a mail's window are not inside it. */
const LAYERS =
  '[role=dialog], [role=menu], [role=listbox], [data-draft-pills], [data-compose-toasts], [data-sonner-toaster]'
const PANEL = '[data-rail-class] [data-conversation]'
let underneath: HTMLElement | null = null
/** Qiro's panel, if the user was there last. */
let panel: Element | null = null
globalThis.window?.addEventListener('focusin', ({ target }) => {
  const element = target as HTMLElement
  if (element.matches(CONTAINERS) || element.closest(LAYERS)) return
  panel = element.closest(PANEL)
  if (!panel) underneath = element
})

/**
 * To call while a mail's window, its pill, a toast or Qiro's panel is about to go: once it has gone, the focus returns to the
 * question in Qiro's panel, to where the user was in the page underneath, or to the page. One of these can open the other, and
 * has gone by the time that the other closes. Does nothing when the focus has moved on by itself.
 */
export function returnFocusUnderneath(): void {
  // React takes the element out of the page after the handler or the effect that calls this.
  queueMicrotask(() => {
    if (!isFocusLost()) return
    const places = [panel?.querySelector('textarea'), underneath, document.querySelector<HTMLElement>('main')]
    const place = places.find(each => each?.checkVisibility())
    if (place) focusAgain(place)
  })
}

/** To call when a button is pressed that its own work removes: the focus moves to the rail or the page around it. */
export const parkFocus = (): void =>
  document.activeElement?.closest<HTMLElement>('[data-rail-class], main')?.focus({ preventScroll: true })

/** To call whenever a view is shown: it gives the focus back to where it was in there when the view was hidden. */
export function createFocusKeeper() {
  let left: HTMLElement | null = null
  return (view: HTMLElement): Stop => {
    if (left && isFocusLost()) focusAgain(left)
    return () => {
      const { activeElement: element } = document
      left =
        element instanceof HTMLElement && view.contains(element) && !element.matches('[data-back-pill]')
          ? element
          : null
      if (left) noteCaret(left)
    }
  }
}
