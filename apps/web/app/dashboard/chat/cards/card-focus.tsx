import type { MouseEvent, ReactNode } from 'react'

/** A decision disables or removes the button that had the focus. The card takes it, so that Tab goes on from there. */
export function CardFocus({ children }: { children: ReactNode }) {
  function keepFocus({ currentTarget: card }: MouseEvent<HTMLElement>) {
    // After React has rendered what the click changed.
    queueMicrotask(() => {
      const { activeElement, body } = document
      if (activeElement === body || activeElement?.matches(':disabled')) card.focus({ preventScroll: true })
    })
  }
  return (
    <div tabIndex={-1} className="outline-hidden" onClick={keepFocus}>
      {children}
    </div>
  )
}
