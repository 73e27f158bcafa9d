/** Whether keys pressed at a place write there, and mean nothing else. A text box that is closed during a save counts. */
export const isTypingTarget = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement &&
  (target.isContentEditable || target.closest('input, textarea, select, [role=textbox]') !== null)
