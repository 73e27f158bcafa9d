/**
 * The palette gives the focus back the moment it closes. A dialog would do so once it has faded, and what is typed
 * meanwhile, such as the words after a mention, would be lost.
 */
export function createFocusLoan() {
  let lender: Element | null = null
  return {
    /** Another mode of the open palette changes nothing. */
    borrow() {
      lender ??= document.activeElement
    },
    giveBack() {
      // The body takes no focus, and neither does what has gone meanwhile.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      if (lender instanceof HTMLElement) lender.focus({ preventScroll: true })
      lender = null
    },
  }
}
