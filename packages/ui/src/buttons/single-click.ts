/** Somebody who decides one item after another in the same place is slower, though the clicks count as one series. */
const DOUBLE_CLICK_MS = 400
let decidedAtMs = 0

const PRESS_EVENTS = ['pointerdown', 'mousedown', 'click'] as const

/** Its press would also take the focus from a field that has just opened, or close a menu. */
function ignoreSecondClick(event: MouseEvent) {
  if (event.timeStamp - decidedAtMs >= DOUBLE_CLICK_MS) {
    for (const type of PRESS_EVENTS) window.removeEventListener(type, ignoreSecondClick, true)
  } else if (event.type === 'pointerdown') {
    // It doesn't tell whether it begins a second click, and without it a first one works all the same.
    event.stopImmediatePropagation()
  } else if (event.detail > 1) {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
}

/**
 * For a button that decides something and then goes, or closes what it lies in: the second click of a double click
 * would press whatever takes its place, such as the same button of the next item.
 */
export const onSingleClick =
  <Event extends { timeStamp: number }>(decide?: (event: Event) => unknown) =>
  (event: Event): void => {
    decidedAtMs = event.timeStamp
    for (const type of PRESS_EVENTS) window.addEventListener(type, ignoreSecondClick, true)
    decide?.(event)
  }
