import type { MouseEvent } from 'react'

/** The next item takes a decided one's place at once, so the second click of a double click would decide that too. */
export const onSingleClick = (action: () => unknown) => (event: MouseEvent) => {
  if (event.detail <= 1) action()
}
