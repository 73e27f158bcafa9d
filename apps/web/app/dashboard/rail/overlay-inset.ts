/** A property of the root element: how far the map's controls keep from the right edge while the rail floats there. */
export const MAP_OVERLAY_INSET = '--context-overlay-inset'
export const MAP_PANEL_GAP = 8
