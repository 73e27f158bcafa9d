const SETTLE_MS = 400

/** For a moment the pointer presses nothing in `element`: its click may be meant for what stood there before. */
export function settle(element: Element | null): void {
  const still = { pointerEvents: 'none' }
  element?.animate([still, still], SETTLE_MS)
}
