import type { MouseEvent } from 'react'

/**
 * As elsewhere on a Mac, a click on a button leaves the cursor in the text. Otherwise the next letters act as shortcuts,
 * and a space presses the button again. An address field is left, since what is typed there becomes a recipient by that.
 */
export function keepCursor(event: MouseEvent<HTMLElement>): void {
  const { activeElement } = document
  const isWriting = activeElement instanceof HTMLElement && activeElement.isContentEditable
  if (isWriting && event.currentTarget.contains(activeElement) && (event.target as Element).closest('button'))
    event.preventDefault()
}
