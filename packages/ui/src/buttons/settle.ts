/** A click on "Undo" can come this late. */
export const LATE_CLICK_MS = 700

/** For a moment the pointer presses nothing in `element`: its click may be meant for what stood there before. */
export function settle(element: Element | null, durationMs = 400): void {
  const still = { pointerEvents: 'none' }
  element?.animate([still, still], durationMs)
}
