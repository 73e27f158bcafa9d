/**
 * The palette gives the focus back the moment it closes. A dialog would do so once it has faded, and what is typed
 * meanwhile, such as the words after a mention, would be lost.
 */
export function createFocusLoan() {
  let lender: Element | null = null
  let selected: Range | null = null
  return {
    /** Another mode of the open palette changes nothing. */
    borrow() {
      if (lender) return
      lender = document.activeElement
      const selection = getSelection()
      selected = selection?.rangeCount ? selection.getRangeAt(0).cloneRange() : null
    },
    giveBack() {
      // The body takes no focus, and neither does what has gone meanwhile.
      if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
      if (lender instanceof HTMLElement) lender.focus({ preventScroll: true })
      // An editable element would start again at its beginning; an input keeps its own selection.
      if (
        lender instanceof HTMLElement &&
        lender.isContentEditable &&
        selected &&
        lender.contains(selected.endContainer)
      ) {
        getSelection()?.setBaseAndExtent(
          selected.startContainer,
          selected.startOffset,
          selected.endContainer,
          selected.endOffset,
        )
      }
      lender = null
      selected = null
    },
  }
}
