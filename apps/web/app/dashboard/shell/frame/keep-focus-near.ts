import type { Stop } from '@zenqo/contracts/time.ts'
import { isFocusLost } from '../../navigation/keep-focus.ts'

/** What goes later than this after a press has not gone because of it: it may have been scrolled away. */
const EFFECT_MS = 3000
/** Dialogs, composers and lists that give back the focus themselves do so by then. */
const GRACE_MS = 50
const ROW = 'li, [role="listitem"], [data-interactive-row]'
const PANEL = '[role="dialog"], [data-conversation], [data-rail-class], main'
const CONTROL = '[data-row-primary-action], button, a[href]'

/**
 * When a pressed control goes with its row or its layer, the browser gives the focus to the body, and Tab starts again at
 * the top of the window. Here it moves to the next row, or else to the panel around it. One that is only disabled while its
 * work runs gets the focus back.
 */
export function keepFocusNear(): Stop {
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
    const record = records.find(({ removedNodes }) => [...removedNodes].some(node => node.contains(gone)))
    const wasInRow = [...(record?.removedNodes ?? [])].some(node => node.contains(gone.closest(ROW)))
    // A row that gets the focus is previewed, and that is the pointer's to decide while it is used.
    const nextRow = record && wasInRow && !pressed.byPointer ? controlBeside(record) : null
    const panel = record?.target instanceof Element ? record.target.closest(PANEL) : null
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
