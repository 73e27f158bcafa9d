/** Keeps a key from everything that listens after this, and from what the browser would do with it. */
export function takeKey(event: KeyboardEvent): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}
