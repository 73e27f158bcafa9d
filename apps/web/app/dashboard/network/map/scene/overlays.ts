/*
 * Each function adds one object to the map and returns the function that takes that same object
 * off again. Nothing is updated in place: to show other points or another position, the caller
 * stops the old one and starts anew.
 */
import type { Stop } from '@zenqo/contracts/time.ts'
import type { LatLng } from '../geometry/projection.ts'
import type { HeatPoint } from '../heat/heat-levels.ts'
import { createHeatTileRenderer, HEAT_MAX_ZOOM } from '../heat/heat-renderer.ts'
import { toCoordinate } from '../mapkit/viewport.ts'
import { createPulseMarker } from './marker-elements.ts'
import type { Stage } from './open-map.ts'
import { DISPLAY_PRIORITY } from './tile-markers.ts'

export function showHeat({ kit, map }: Stage, points: readonly HeatPoint[]): Stop {
  const { tileUrl } = createHeatTileRenderer(points)
  const overlay = new kit.TileOverlay(tileUrl, { minimumZ: 1, maximumZ: HEAT_MAX_ZOOM + 2, opacity: 1 })
  map.addTileOverlay(overlay)
  return () => map.removeTileOverlay(overlay)
}

export function showOwnPosition({ kit, map }: Stage, position: LatLng): Stop {
  // The marker can't be selected, and without collisions it stays visible where it overlaps a
  // tile.
  const annotation = new kit.Annotation(toCoordinate(kit, position), createPulseMarker, {
    enabled: false,
    calloutEnabled: false,
    collisionMode: kit.Annotation.CollisionMode.None,
    displayPriority: DISPLAY_PRIORITY,
  })
  map.addAnnotation(annotation)
  return () => map.removeAnnotation(annotation)
}
