/** The outline that a control shows while it has the keyboard focus. */
export const focusRing =
  'outline-hidden focus-visible:outline-2 focus-visible:outline-solid focus-visible:outline-focus-ring'

/** The same, set off from a filled control by a gap in the canvas colour. */
export const offsetFocusRing = `${focusRing} focus-visible:outline-offset-2 focus-visible:ring-2 focus-visible:ring-canvas`
