/** Lets the user move the window by its top edge, where no page of its own renders a title row. */
export const WindowDragBar = () => (
  <div aria-hidden="true" className="zenqo-auth-drag-region fixed inset-x-0 top-0 z-20 h-7" />
)
