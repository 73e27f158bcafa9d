import { LATE_CLICK_MS, settle } from '@zenqo/ui/buttons/settle.ts'
import type { MouseEvent, ReactNode } from 'react'

/**
 * A decision disables or removes the button that had the focus. The card takes it, so that Tab goes on from there.
 * The card may also shrink, and the next one slide under the pointer before a double click has ended.
 */
export function CardFocus({ children }: { children: ReactNode }) {
  function handleClick({ currentTarget: card, detail }: MouseEvent<HTMLElement>) {
    const isPointer = detail > 0
    if (isPointer)
      document.querySelectorAll('[data-chat-card]').forEach(other => other === card || settle(other, LATE_CLICK_MS))
    // After React has rendered what the click changed.
    queueMicrotask(() => {
      const { activeElement, body } = document
      if (activeElement === body || activeElement?.matches(':disabled')) card.focus({ preventScroll: true })
    })
  }
  return (
    <div tabIndex={-1} data-chat-card="" className="outline-hidden" onClick={handleClick}>
      {children}
    </div>
  )
}
