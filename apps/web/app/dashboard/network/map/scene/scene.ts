/*
 * Joins tiles, heat, move lines and the own position into one scene that is driven from two sides:
 * by new props and by a changing viewport. Both lead to `recompute`, which works out the tiles for
 * the applied data and the current view, passes them to the markers if they differ, and then draws
 * the lines and fits the labels. New data goes through a deferral that holds it back during a
 * gesture, so the applied data can be older than the props. Heat, own position and label fitting
 * are each stopped before they are started again.
 */
import type { Stop, Time } from '@zenqo/contracts/time.ts'
import { tapLandsOnTile, tileSelectHandler } from '../../place/map-tile-intents.ts'
import { type LatLng, MAP_MAX_ZOOM, nearestTile } from '../geometry/projection.ts'
import { boundsOfSpan, padSpan } from '../geometry/spans.ts'
import type { PagePoint } from '../mapkit/types.ts'
import type { Viewport } from '../mapkit/viewport.ts'
import type { MovePair } from '../moves/move-pairs.ts'
import { nextClusterLevel } from '../tiles/clusters.ts'
import { createDeferral } from '../tiles/deferral.ts'
import { fitMarkerLabels, fitUntilSettled, visibleMapArea } from '../tiles/fit-labels.ts'
import type { PhotoDecoder } from '../tiles/photos.ts'
import {
  adjacentFaceUrls,
  buildTiles,
  type ClusterData,
  type MapTile,
  tileBox,
  tilesForLens,
  tilesSignature,
} from '../tiles/tiles.ts'
import type { Camera } from '../view/camera.ts'
import type { Lens } from '../view/lens.ts'
import { createMoveLines, TILE_HIT_PX } from './move-lines.ts'
import { colorSchemeFor, followViewport, type Stage } from './open-map.ts'
import { showHeat, showOwnPosition } from './overlays.ts'
import { createTileMarkers } from './tile-markers.ts'

const HEAT_HIT_PX = 48
const FLOATING_RAIL = 'aside[data-rail-layout="overlay"]:not([hidden])'

export interface LensData {
  lens: Lens
  clusters: ClusterData
}

/** What the scene shows. Each field is compared by identity. */
export interface SceneProps {
  lensData: LensData
  pairs: readonly MovePair[]
  picked: ReadonlySet<string>
  pinnedKey: string | null
  self: LatLng | null
  isDark: boolean
  isMotionReduced: boolean
}

/** A tile, with the test for whether a move's origin belongs to it. */
export interface TileSpot {
  tile: MapTile
  holdsOrigin(point: LatLng): boolean
}

export interface SceneListeners {
  onTileEnter(spot: TileSpot): void
  onTileLeave(key: string): void
  /** A click on a tile, or near a spot of heat. */
  onPin(spot: TileSpot): void
  onEmptyTap(): void
  onCamera(camera: Camera): void
}

export type Scene = ReturnType<typeof createScene>

/** Keeps what is drawn on a map in step with its viewport and its props. It runs outside React: a gesture renders nothing but changed tiles. */
export function createScene(stage: Stage, photos: PhotoDecoder, time: Time, listeners: () => SceneListeners) {
  const { kit, map, container } = stage
  let props: SceneProps | null = null
  /** Lags behind `props.lensData` during a gesture. */
  let applied: LensData | null = null
  // The level is kept with the viewport because the next level is derived from the zoom and the
  // level before it.
  let view: { viewport: Viewport; level: number } | null = null
  let tiles: readonly MapTile[] = []
  let signature = ''
  let isInteracting = false
  const stops: Partial<Record<'heat' | 'self' | 'fitting', Stop | undefined>> = {}

  const markers = createTileMarkers(stage, {
    time,
    whenTileReady: photos.whenTileReady,
    // During a gesture tiles pass under a pointer that isn't aiming at them.
    onEnter: key => !isInteracting && withTile(key, listeners().onTileEnter),
    onLeave: key => listeners().onTileLeave(key),
    onShown: fitLabels,
  })
  // Looks the rail up at each call, since it can appear, disappear or be replaced while the map
  // stays.
  const visibleArea = () => visibleMapArea(container, document.querySelector(FLOATING_RAIL))
  const lines = createMoveLines(stage, { visibleArea, tileMarkers: markers.elements })
  const deferral = createDeferral((data: LensData) => {
    applied = data
    // The heat layer depends on the data and not on the viewport, so it is replaced here and not
    // at each `recompute`. Without places no layer is made.
    restart('heat', data.lens === 'heat' && data.clusters.set.places.size > 0, () =>
      showHeat(stage, heatPointsOf(data)),
    )
    recompute()
  })

  // Stops the running one even when no new one is wanted, so each name has at most one at a time.
  function restart(name: keyof typeof stops, isWanted: boolean, start: () => Stop) {
    stops[name]?.()
    stops[name] = isWanted ? start() : undefined
  }

  function fitLabels() {
    // Asks for the elements at every run, so that a tile that was added or removed in the meantime
    // is taken into account.
    const fit = () => fitMarkerLabels(markers.elements(), visibleArea())
    restart('fitting', true, () => fitUntilSettled(fit, requestAnimationFrame, cancelAnimationFrame))
  }

  function spotOf(tile: MapTile): TileSpot {
    // As they are now: the caller keeps the spot, and `tile` may not be among later tiles.
    const currentTiles = tiles
    const zoom = view?.viewport.zoom ?? 0
    // The radius is twice that of a hit, 52 px. The tile must also be the nearest one, so an
    // origin between two tiles belongs to one of them at most.
    return { tile, holdsOrigin: point => nearestTile(point, currentTiles, zoom, 2 * TILE_HIT_PX) === tile }
  }

  function withTile(key: string, handle: (spot: TileSpot) => void) {
    // A marker that is fading out can still send events although its tile is no longer in the
    // list. Those are dropped here.
    const tile = tiles.find(candidate => candidate.key === key)
    if (tile) handle(spotOf(tile))
  }

  function recompute() {
    // The first viewport and the first data come at different times. Whichever is second causes
    // the first drawing.
    if (!view || !applied) return
    const { lens, clusters } = applied
    const inputs = { ...tileInputs(clusters, view), box: tileBox(lens) }
    const next = tilesForLens(lens, inputs)
    // Includes the lens, so that the same tiles under another lens are passed on and rendered
    // again.
    const nextSignature = `${lens};${tilesSignature(next)}`
    if (nextSignature !== signature) {
      tiles = next
      signature = nextSignature
      markers.show(tiles, lens)
    }
    if (lens !== 'heat') for (const url of adjacentFaceUrls(inputs, MAP_MAX_ZOOM)) void photos.decodePhoto(url)
    // Runs even when the tiles are the same, because the viewport, and with it the visible part of
    // lines and labels, may have changed.
    drawLines()
    fitLabels()
  }

  function drawLines() {
    if (!view || !props) return
    // Follows the applied lens, so that lines and tiles change together after a gesture. Under
    // other lenses the empty list makes `draw` remove all lines.
    lines.draw({ ...props, pairs: applied?.lens === 'moved' ? props.pairs : [], tiles, viewport: view.viewport })
  }

  function heatHit(point: PagePoint): MapTile | null {
    if (!view || isInteracting || props?.lensData.lens !== 'heat') return null
    // The heat lens has no markers to click, so tiles are built just for this test and the nearest
    // within 48 px is taken.
    const hitTiles = buildTiles(tileInputs(props.lensData.clusters, view))
    return nearestTile(map.convertPointOnPageToCoordinate(point), hitTiles, view.viewport.zoom, HEAT_HIT_PX)
  }

  function tap(point: PagePoint | null | undefined) {
    // These rectangles are relative to the window and the tap to the page, so the scroll offset is
    // subtracted below: page y 900 with 200 scrolled away is 700 here.
    const rects = markers.elements().map(element => element.getBoundingClientRect())
    // The tile's own selection handles that.
    if (point && tapLandsOnTile({ x: point.x - scrollX, y: point.y - scrollY }, rects)) return
    const hit = point && heatHit(point)
    if (hit) listeners().onPin(spotOf(hit))
    else listeners().onEmptyTap()
  }

  map.addEventListener('single-tap', ({ pointOnPage }) => tap(pointOnPage))
  map.addEventListener(
    'select',
    tileSelectHandler({ pin: key => withTile(key, listeners().onPin), later: step => time.after(0, step) }),
  )
  // Reports a viewport before it returns, so the markers, the lines and the deferral must exist by
  // now. That first report draws nothing, as no data has been applied.
  const stopFollowing = followViewport(stage, time, {
    onViewport(viewport) {
      view = { viewport, level: nextClusterLevel(viewport.zoom, view?.level ?? null) }
      recompute()
    },
    onGestureStart() {
      // Set before the deferral begins and cleared before it ends, so data that is let through at
      // the end is drawn as outside a gesture.
      isInteracting = true
      deferral.begin()
    },
    onGestureEnd() {
      isInteracting = false
      deferral.end()
    },
    onCamera: camera => listeners().onCamera(camera),
  })

  let isDestroyed = false
  return {
    renderedTiles: markers.rendered,
    heatHit,
    /** For when the rail has changed what is visible of the map. */
    refit() {
      if (isDestroyed) return
      drawLines()
      fitLabels()
    },
    update(next: SceneProps) {
      if (isDestroyed) return
      const previous = props
      const { lensData, self } = next
      // Must be set before the data is pushed: the deferral can lead straight to `drawLines`,
      // which reads the pairs and the picked keys from here.
      props = next
      const { Standard, MutedStandard } = kit.Map.MapTypes
      // On the first update there are no previous props, so every comparison reports a change and
      // everything is set once.
      const isNewLens = lensData.lens !== previous?.lensData.lens
      if (isNewLens) map.mapType = lensData.lens === 'people' ? Standard : MutedStandard
      if (next.isDark !== previous?.isDark) map.colorScheme = colorSchemeFor(kit, next.isDark)
      if (isNewLens || self !== previous?.self) {
        restart('self', self !== null && lensData.lens !== 'heat', () => showOwnPosition(stage, self!))
      }
      markers.setPinned(next.pinnedKey)
      // With the same data the tiles stay as they are and only the lines need drawing. New data
      // draws them through `recompute` once the deferral lets it through.
      if (lensData === previous?.lensData) drawLines()
      else deferral.push(lensData)
    },
    destroy() {
      isDestroyed = true
      // Following stops first, so that no event draws on a scene that is half taken down. The map
      // goes last, since the other steps still remove their objects from it.
      stopFollowing()
      lines.stop()
      markers.clear()
      for (const stop of Object.values(stops)) stop?.()
      map.destroy()
    },
  }
}

/**
 * The padded bounds reach beyond the view, so the query also covers what lies just outside it;
 * `visible` keeps the exact bounds.
 */
const tileInputs = (clusters: ClusterData, { viewport: { span }, level }: { viewport: Viewport; level: number }) => ({
  ...clusters,
  visible: boundsOfSpan(span),
  query: boundsOfSpan(padSpan(span)),
  level,
})

/** Each contact weighs 1. */
const heatPointsOf = ({ clusters }: LensData) =>
  Array.from(clusters.set.places.values(), ({ latitude, longitude, memberIds }) => ({
    latitude,
    longitude,
    weight: memberIds.length,
  }))
