import { flushSync } from 'react-dom'

/**
 * An address becomes a recipient when its field loses the focus. A click on Send does that, but ⌘Enter doesn't, and a
 * scheduled mail would leave without it. Call this before reading the draft: it renders the composer again.
 */
export function commitTypedAddress({ key, metaKey, ctrlKey, isComposing }: KeyboardEvent, composer: Element | null) {
  const field = document.activeElement
  const isSendKey = key === 'Enter' && (metaKey || ctrlKey) && !isComposing
  if (!isSendKey || !(field instanceof HTMLInputElement) || !composer?.contains(field)) return
  flushSync(() => field.blur())
  field.focus()
}
