import { settle } from '@zenqo/ui/buttons/settle.ts'
import type { MouseEvent, ReactNode } from 'react'

/** Until the pointer leaves the conversation, since the next click is often on the card below. */
function keepHeight(card: HTMLElement) {
  card.style.minHeight = `${card.offsetHeight}px`
  const release = () => (card.style.minHeight = '')
  card.closest('[data-conversation]')?.addEventListener('pointerleave', release, { once: true })
}

/**
 * A decision disables or removes the button that had the focus. The card takes it, so that Tab goes on from there.
 * The card may also change its height, and another one slide under the pointer before a double click has ended.
 */
export function CardFocus({ children }: { children: ReactNode }) {
  function handleClick({ currentTarget: card, detail }: MouseEvent<HTMLElement>) {
    if (detail > 0) {
      keepHeight(card)
      document.querySelectorAll('[data-chat-card]').forEach(other => other === card || settle(other))
    }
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
