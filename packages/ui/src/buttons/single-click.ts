/** Somebody who decides one item after another in the same place is slower, though the clicks count as one series. */
const DOUBLE_CLICK_MS = 400
let decidedAtMs = 0

function ignoreSecondClick(event: MouseEvent) {
  if (event.timeStamp - decidedAtMs >= DOUBLE_CLICK_MS) window.removeEventListener('click', ignoreSecondClick, true)
  else if (event.detail > 1) {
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
    window.addEventListener('click', ignoreSecondClick, true)
    decide?.(event)
  }
