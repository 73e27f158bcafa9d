import type { KeyboardEvent } from 'react'

/** The arrow keys walk a search field and the options below it. */
export function walkOptions(event: KeyboardEvent<HTMLElement>) {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!step || event.nativeEvent.isComposing) return
  event.preventDefault()
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('input, button')]
  stops[stops.findIndex(stop => stop === event.target) + step]?.focus()
}
