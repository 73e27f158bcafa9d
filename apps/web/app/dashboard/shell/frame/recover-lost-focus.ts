import type { Stop } from '@zenqo/contracts/time.ts'
import { isFocusLost } from '../../navigation/keep-focus.ts'

/** A control that is removed later than this after a press wasn't removed by it. It may have been scrolled away. */
const EFFECT_MS = 3000
/** Dialogs, composers and lists that give back the focus themselves have done so by then. */
const GRACE_MS = 50
const ROW = 'li, [role="listitem"], [data-interactive-row]'
const PANEL = '[role="dialog"], [data-conversation], [data-rail-class], main'
const CONTROL = '[data-row-primary-action], button, a[href]'

/**
 * When a pressed control goes with its row or its layer, the browser gives the focus to the body, and Tab starts again at
 * the top of the window. This moves it to the next row, or else to the panel around it. A control that is only disabled while
 * its work runs gets the focus back.
 */
export function recoverLostFocus(): Stop {
  const controller = new AbortController()
  const options = { capture: true, signal: controller.signal }
  let focused: Element | null = null
  let pressed = { atMs: -EFFECT_MS, byPointer: false }

  const isOwnAttribute = ({ type, target }: MutationRecord) => type === 'attributes' && target === focused
  const observer = new MutationObserver(records => {
    if (!focused) return
    if (focused.isConnected) {
      const isEnabledAgain = focused.matches(':enabled') && records.some(isOwnAttribute)
      if (isEnabledAgain && document.activeElement === document.body) (focused as HTMLElement).focus()
      return
    }
    const gone = focused
    focused = null
    if (performance.now() - pressed.atMs > EFFECT_MS) return
    const removal = records.find(({ removedNodes }) => [...removedNodes].some(node => node.contains(gone)))
    const isRowRemoved = [...(removal?.removedNodes ?? [])].some(node => node.contains(gone.closest(ROW)))
    // Not after a click: a row that gets the focus is previewed, and while the pointer is used, that decides the preview.
    const nextRow = removal && isRowRemoved && !pressed.byPointer ? controlBeside(removal) : null
    const panel = removal?.target instanceof Element ? removal.target.closest(PANEL) : null
    setTimeout(() => {
      if (!isFocusLost()) return
      const target = [nextRow, panel].find(element => element?.checkVisibility()) ?? document.querySelector('main')
      if (target instanceof HTMLElement) target.focus({ preventScroll: true })
    }, GRACE_MS)
  })
  observer.observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled'] })
  document.addEventListener('focusin', ({ target }) => (focused = target as Element), options)
  window.addEventListener(
    'click',
    ({ detail }) => (pressed = { atMs: performance.now(), byPointer: detail > 0 }),
    options,
  )
  window.addEventListener(
    'keydown',
    ({ key }) => {
      if (key === 'Enter' || key === 'Escape') pressed = { atMs: performance.now(), byPointer: false }
    },
    options,
  )
  return () => {
    controller.abort()
    observer.disconnect()
  }
}

function controlBeside({ nextSibling, previousSibling }: MutationRecord): Element | null {
  for (let node = nextSibling; node; node = node.nextSibling) {
    const control = node instanceof Element && node.querySelector(CONTROL)
    if (control) return control
  }
  return previousSibling instanceof Element ? previousSibling.querySelector(CONTROL) : null
}
