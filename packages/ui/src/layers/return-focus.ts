/**
 * For a menu's `finalFocus`: the element that gets the focus back, or false when the chosen item has opened something
 * that holds the focus by now, such as a dialog.
 */
export function unlessFocusMovedOn(element: HTMLElement | null): HTMLElement | null | false {
  const { activeElement, body } = document
  return activeElement === body || activeElement?.closest('[role="menu"]') ? element : false
}
