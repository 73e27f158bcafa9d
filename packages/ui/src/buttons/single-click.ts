/** Somebody who decides one item after another in the same place is slower, though the clicks count as one series. */
const DOUBLE_CLICK_MS = 400
/** How far the pointer may move within a double click. */
const PLACE_PIXELS = 10

const PRESS_EVENTS = ['pointerdown', 'mousedown', 'click'] as const
const CONTROLS = 'a, button, label, input, select, textarea, [role], [contenteditable]'

/** The latest click. The control is null when the click was all that the user meant. */
let clicked: { atMs: number; x: number; y: number; control: Element | null } = {
  atMs: -Infinity,
  x: 0,
  y: 0,
  control: null,
}

function isForAnother(event: MouseEvent): boolean {
  const { atMs, x, y, control } = clicked
  if (event.timeStamp - atMs >= DOUBLE_CLICK_MS) return false
  // Without its pointerdown, a first click on a menu's button would open the menu and close it again.
  if (Math.hypot(event.clientX - x, event.clientY - y) >= PLACE_PIXELS) return false
  return !control || !event.composedPath().includes(control)
}

/**
 * Once the first click of a double click has closed or moved something, the second would press what lies underneath, and take
 * the focus from a field that has just opened.
 */
function ignoreSecondClick(event: MouseEvent) {
  const { type, detail, timeStamp: atMs, clientX: x, clientY: y, target } = event
  if (isForAnother(event)) {
    // This one doesn't tell whether it begins a second click, but in the same place it most likely does.
    if (type === 'pointerdown') event.stopImmediatePropagation()
    if (detail > 1) {
      event.preventDefault()
      return event.stopImmediatePropagation()
    }
  }
  if (type === 'click' && detail > 0) {
    const control = (target as Element).closest(CONTROLS) ?? (target as Element)
    // The second click would close the menu, or open the page twice. In a text that is written it selects the word.
    const isAll =
      control.matches('button[aria-haspopup], a[target=_blank]') && !(control as HTMLElement).isContentEditable
    clicked = { atMs, x, y, control: isAll ? null : control }
    coverFrames()
  }
}

let uncover: ReturnType<typeof setTimeout> | undefined
/** A frame, such as a mail's text, has its own events, which would come past this. */
function coverFrames() {
  const page = document.documentElement
  page.dataset['clicked'] = ''
  clearTimeout(uncover)
  uncover = setTimeout(() => delete page.dataset['clicked'], DOUBLE_CLICK_MS)
}
for (const type of PRESS_EVENTS) globalThis.window?.addEventListener(type, ignoreSecondClick, true)

/**
 * For a button that decides something, also when it stays: the second click of a double click would decide again, or press
 * the same button of the next item.
 */
export const onSingleClick =
  <Event extends { timeStamp: number }>(decide?: (event: Event) => unknown) =>
  (event: Event): void => {
    clicked = { ...clicked, atMs: event.timeStamp, control: null }
    decide?.(event)
  }
