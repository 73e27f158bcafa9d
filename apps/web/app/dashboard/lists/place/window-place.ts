import { anchorAt, type LoadedRows, resolveWindowAnchor, type VirtualWindowAnchor } from './window-anchor.ts'

/** A list as it stands, with the rows that it holds just now. */
export interface VirtualWindow extends LoadedRows {
  /** Whether it is on screen. */
  active: boolean
  /** A list that isn't scrolled shows rows that arrive at its top, instead of following its first row down. */
  staysAtTop?: boolean
  /** Asks for the rows around a place. */
  request(index: number): void
  /** Brings a row to the top, and some pixels past it. False while the list can't scroll yet. */
  scroll(index: number, relative: number): boolean
}

/** Follows the row at the top of a list, and finds it again when the list comes back or its rows change. */
export function createWindowPlace(list: () => VirtualWindow) {
  let anchor: VirtualWindowAnchor | null = null
  /** The list isn't at the anchor yet, so that what it shows meanwhile says nothing. */
  let isPending = false
  /** The rows for which the place was last restored. */
  let restoredIds: readonly string[] | null = null

  function restore() {
    const { active, staysAtTop, scroll, request, ...rows } = list()
    if (!active) return
    restoredIds = rows.ids
    if (!anchor) return
    const isAtTop = anchor.index === 0 && anchor.relative === 0
    const index = staysAtTop && isAtTop ? 0 : resolveWindowAnchor(anchor, rows)
    if (rows.ids[index - rows.offset] === undefined) return isPending ? request(index) : undefined
    // A row that stayed where it was needs no scrolling, which would end the user's own.
    if (isPending || index !== anchor.index) isPending = !scroll(index, anchor.relative)
    if (!isPending) anchor = anchorAt(rows, index, anchor.relative)
  }

  return {
    /** To call whenever the list shows something else: the row at its top, and how far it is scrolled past that. */
    observe(index: number, relative: number) {
      const { active, request, ...rows } = list()
      if (!active || isPending) return
      // A list reports its new rows before it is scrolled to where the anchor is among them.
      if (anchor && rows.ids !== restoredIds) return
      anchor = anchorAt(rows, index, relative)
      request(index)
    },
    /** To call when the rows have changed, and when the list becomes able to scroll. */
    restore,
    capture: () => anchor,
    restoreSaved(saved: VirtualWindowAnchor) {
      // A list that was only hidden is still there.
      if (anchor?.id === saved.id && anchor.index === saved.index && anchor.relative === saved.relative) return
      anchor = saved
      isPending = true
      list().request(saved.index)
      restore()
    },
  }
}
