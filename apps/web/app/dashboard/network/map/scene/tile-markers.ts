/*
 * Keeps one annotation for each tile key and takes its element through waiting, being shown and
 * fading out. Each call of `show` compares the wanted tiles with the live ones: missing ones begin
 * to fade, known ones are updated and new ones are created. An annotation gets onto the map only
 * through `addIfDue`, which is tried when the photo wait ends and at every update, so either may
 * come first. Subscribers get all live tiles, also those that wait or fade, which lets their
 * content be rendered before they appear.
 */
import { createObservable } from '@zenqo/contracts/observable.ts'
import type { Time, Timer } from '@zenqo/contracts/time.ts'
import type { Annotation } from '../mapkit/types.ts'
import { toCoordinate } from '../mapkit/viewport.ts'
import { peopleCount } from '../tiles/copy.ts'
import type { MapTile } from '../tiles/tiles.ts'
import type { Lens } from '../view/lens.ts'
import { createTileElement } from './marker-elements.ts'
import type { Stage } from './open-map.ts'

const TILE_FADE_MS = 120
export const DISPLAY_PRIORITY = 1000

/** React renders the tile's content into the element. */
export interface RenderedTile {
  element: HTMLElement
  tile: MapTile
  lens: Lens
}

interface LiveTile extends RenderedTile {
  annotation: Annotation
  /** The wait for its first photo is over. */
  isReady: boolean
  /**
   * True while the annotation is on the map. A tile can be removed before it ever got there, and
   * then there is no annotation to take off.
   */
  isAdded: boolean
  /**
   * Set while the tile fades out. It then stays in `live`, so a tile that comes back finds its old
   * element.
   */
  leaving: Timer | null
}

export interface TileMarkerOptions {
  time: Time
  whenTileReady(firstPhotoUrl: string | null): Promise<unknown>
  onEnter(key: string): void
  onLeave(key: string): void
  /** A marker has begun to fade in. */
  onShown(): void
}

const labelOf = ({ title, count }: MapTile) => `${title}, ${peopleCount(count)}`

/** One annotation for each tile key, updated in place. New ones wait for their photo; old ones fade out. */
export function createTileMarkers(
  { kit, map }: Stage,
  { time, whenTileReady, onEnter, onLeave, onShown }: TileMarkerOptions,
) {
  const live = new Map<string, LiveTile>()
  const rendered = createObservable<readonly RenderedTile[]>([])
  // Remembered so that a tile created after the pin was set starts out pinned.
  let pinnedKey: string | null = null
  const publish = () =>
    rendered.setState(Array.from(live.values(), ({ element, tile, lens }) => ({ element, tile, lens })))

  function create(tile: MapTile, lens: Lens) {
    const { key } = tile
    const element = createTileElement(labelOf(tile))
    element.classList.toggle('is-pinned', key === pinnedKey)
    element.addEventListener('pointerenter', () => onEnter(key))
    element.addEventListener('pointerleave', () => onLeave(key))
    // Enter and Space become a click, so the keyboard takes the same path as the pointer.
    element.addEventListener('keydown', event => {
      if (event.key === 'Enter' || event.key === ' ') element.click()
    })
    const annotation = new kit.Annotation(toCoordinate(kit, tile), () => element, {
      data: { tileKey: key },
      calloutEnabled: false,
      animates: false,
      collisionMode: kit.Annotation.CollisionMode.None,
      displayPriority: DISPLAY_PRIORITY,
      accessibilityLabel: labelOf(tile),
    })
    const entry: LiveTile = { element, tile, lens, annotation, isReady: false, isAdded: false, leaving: null }
    live.set(key, entry)
    // Only the photo of the first face is waited for. With no face or no photo, null is passed and
    // the tile still has to wait for the promise.
    void whenTileReady(tile.faces[0]?.photoUrl ?? null).then(() => {
      entry.isReady = true
      addIfDue(entry)
    })
  }

  function addIfDue(entry: LiveTile) {
    // The identity check matters when a tile was removed and made again under the same key: the
    // photo promise of the old one must not add its element beside the new one.
    if (live.get(entry.tile.key) !== entry || entry.isAdded || !entry.isReady || entry.leaving) return
    map.addAnnotation(entry.annotation)
    entry.isAdded = true
    // Two frames: the element must be styled once as transparent, or there is nothing to fade from.
    requestAnimationFrame(() =>
      requestAnimationFrame(() => {
        entry.element.classList.remove('is-entering')
        // The tile may have been removed during the two frames, and then there is no new label to
        // fit.
        if (entry.isAdded) onShown()
      }),
    )
  }

  function update(entry: LiveTile, tile: MapTile, lens: Lens) {
    const hasMoved = entry.tile.latitude !== tile.latitude || entry.tile.longitude !== tile.longitude
    if (hasMoved) entry.annotation.coordinate = toCoordinate(kit, tile)
    // Without this the removal would still happen up to 120 ms later and take away a tile that is
    // wanted again. `leaving` must also be null before `addIfDue` is called, or that would refuse
    // the tile.
    entry.leaving?.cancel()
    Object.assign(entry, { tile, lens, leaving: null })
    entry.element.classList.remove('is-leaving')
    entry.element.setAttribute('aria-label', labelOf(tile))
    // Its photo may have arrived while it was leaving.
    addIfDue(entry)
  }

  function fadeOut(entry: LiveTile) {
    entry.element.classList.add('is-leaving')
    // Publishes after the removal, so that subscribers stop rendering into the element only when
    // it has faded.
    entry.leaving = time.after(TILE_FADE_MS, () => {
      remove(entry)
      publish()
    })
  }

  function remove(entry: LiveTile) {
    // Needed when `clear` comes during a fade. Otherwise the timer would remove the same tile a
    // second time and report another leave.
    entry.leaving?.cancel()
    live.delete(entry.tile.key)
    if (entry.isAdded) map.removeAnnotation(entry.annotation)
    entry.isAdded = false
    // An element that is removed under the pointer gets no leave event.
    onLeave(entry.tile.key)
  }

  /** Without fading. */
  function clear() {
    for (const entry of live.values()) remove(entry)
    publish()
  }

  return {
    rendered,
    clear,
    show(tiles: readonly MapTile[], lens: Lens) {
      // Heat has its own layer, so the tiles go at once, including those that were already fading.
      if (lens === 'heat') return clear()
      const wanted = new Set(tiles.map(({ key }) => key))
      // A tile that is already fading is left alone. Starting its fade again at each call would
      // put off the removal for as long as new tiles keep coming.
      for (const [key, entry] of live) if (!wanted.has(key) && !entry.leaving) fadeOut(entry)
      for (const tile of tiles) {
        const entry = live.get(tile.key)
        if (entry) update(entry, tile, lens)
        else create(tile, lens)
      }
      publish()
    },
    setPinned(key: string | null) {
      pinnedKey = key
      for (const { element, tile } of live.values()) element.classList.toggle('is-pinned', tile.key === key)
    },
    /** Those that are on the map and not leaving. */
    elements: () =>
      [...live.values()].filter(({ isAdded, leaving }) => isAdded && !leaving).map(({ element }) => element),
  }
}
