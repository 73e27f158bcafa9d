/*
 * Translates what happens on a map tile into calls on the rail and the highlight, and builds the
 * profile view that the rail opens for a contact. The targets are passed in, so the functions here
 * hold no state of their own.
 */
import type { KnownHeader, ProfileView } from '../../rail/views.ts'

// How the map's tiles reach the rail.

export type MapContact = Omit<KnownHeader, 'photoUrl' | 'primaryEmail'> & { photoUrl?: string | null }

/** The header is known only once the photo is; a null photo counts. */
export function mapContactPanelView(contact: MapContact): ProfileView {
  const { id, fullName, photoUrl, currentTitle, currentCompanyName, locationCity, locationCountry } = contact
  const facts = Object.entries({ currentTitle, currentCompanyName, locationCity, locationCountry })
  // Drops undefined facts but keeps null ones: an undefined currentTitle is left out, while a null
  // locationCity stays in the header as known to be empty.
  const given = Object.fromEntries(facts.filter(([, value]) => value !== undefined))
  return {
    type: 'profile',
    email: '',
    contactId: id,
    name: fullName,
    source: 'map-pin',
    ...(photoUrl !== undefined && { knownHeader: { id, fullName, photoUrl, ...given } }),
  }
}

export interface MapTileTargets<View> {
  highlight(key: string): void
  unhighlight(key: string): void
  canPreview(): boolean
  show(key: string, view: View): void
  leave(key: string): void
  pin(key: string, view: View): void
}

/**
 * Entering highlights a tile even if it has no view or previews are off; only the preview depends
 * on those. Leaving undoes both, and a click pins without asking canPreview.
 */
export const mapTileIntents = <View>(targets: MapTileTargets<View>) => ({
  enter(key: string, view?: View | null): void {
    targets.highlight(key)
    if (view && targets.canPreview()) targets.show(key, view)
  },
  leave(key: string): void {
    targets.unhighlight(key)
    targets.leave(key)
  },
  click: (key: string, view: View): void => targets.pin(key, view),
})

export interface TileAnnotation {
  selected?: boolean
  data?: { tileKey?: unknown } | null
}

/** Pins a selected marker. The map's own selection is undone `later`, so that the rail alone keeps the pinned tile. */
export const tileSelectHandler =
  ({ pin, later }: { pin(tileKey: string): void; later(step: () => void): void }) =>
  ({ annotation }: { annotation?: TileAnnotation | null }): void => {
    if (!annotation) return
    later(() => {
      annotation.selected = false
    })
    // The annotation's data is untyped, so a marker without a string key is deselected but pins
    // nothing.
    if (typeof annotation.data?.tileKey === 'string') pin(annotation.data.tileKey)
  }

/**
 * The edges belong to the tile: with left 0 and right 10, an x of 10 still lands on it.
 */
export const tapLandsOnTile = (
  { x, y }: { x: number; y: number },
  tiles: readonly Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>[],
): boolean => tiles.some(({ left, right, top, bottom }) => x >= left && x <= right && y >= top && y <= bottom)
