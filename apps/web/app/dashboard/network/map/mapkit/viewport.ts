/*
 * Converts between a camera, which is a centre and a zoom, and the map's region, which is a centre
 * and a span in degrees. The element's width links zoom to span, so regionFor and readViewport
 * both give null when that width can't be measured. cameraOf then reduces a reading to the camera
 * it stands for.
 */
import { type LatLng, MAP_MAX_ZOOM } from '../geometry/projection.ts'
import { type MapSpan, measurableWidth, spanForZoom, zoomFromSpan } from '../geometry/spans.ts'
import type { Camera } from '../view/camera.ts'
import type { CoordinateRegion, MapKit, MapView } from './types.ts'

export interface Viewport {
  span: MapSpan
  zoom: number
}

export const toCoordinate = (kit: MapKit, { latitude, longitude }: LatLng) => new kit.Coordinate(latitude, longitude)

/** Null while the element is too small for a map. */
export function regionFor(kit: MapKit, camera: Camera, element: HTMLElement): CoordinateRegion | null {
  const { clientWidth, clientHeight } = element
  if (!measurableWidth(clientWidth) || clientHeight <= 0) return null
  // A zoom above MAP_MAX_ZOOM is cut to it here, so the zoom read back can be lower than the
  // camera's.
  const span = spanForZoom(camera, Math.min(camera.zoom, MAP_MAX_ZOOM), clientWidth, clientHeight)
  const size = new kit.CoordinateSpan(span.latitudeDelta, span.longitudeDelta)
  return new kit.CoordinateRegion(toCoordinate(kit, camera), size)
}

export function readViewport(map: MapView, { clientWidth }: HTMLElement): Viewport | null {
  if (!measurableWidth(clientWidth)) return null
  const { center, span } = map.region
  const { latitudeDelta, longitudeDelta } = span
  return {
    span: { centerLatitude: center.latitude, centerLongitude: center.longitude, latitudeDelta, longitudeDelta },
    zoom: zoomFromSpan(longitudeDelta, clientWidth),
  }
}

export const cameraOf = ({ span, zoom }: Viewport): Camera => ({
  latitude: span.centerLatitude,
  longitude: span.centerLongitude,
  zoom,
})
