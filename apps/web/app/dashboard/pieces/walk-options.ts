import type { KeyboardEvent } from 'react'

const walk = (steps: Partial<Record<string, number>>) => (event: KeyboardEvent<HTMLElement>) => {
  const step = steps[event.key]
  if (!step || event.nativeEvent.isComposing) return
  event.preventDefault()
  const stops = [...event.currentTarget.querySelectorAll<HTMLElement>('input, button')]
  stops[stops.findIndex(stop => stop === event.target) + step]?.focus()
}

/** The arrow keys walk a search field and the options below it. */
export const walkOptions = walk({ ArrowDown: 1, ArrowUp: -1 })

/** The arrow keys walk an empty field and the chips before it. */
export const walkChips = walk({ ArrowRight: 1, ArrowLeft: -1 })
