/*
 * Opens a map for a camera and reports what it shows from then on. The camera is clamped and
 * turned into a region first, and the map's own zoom limit is worked out from the distance it then
 * has. After that, map events and size changes of the container lead to viewport reports, with
 * samples in between while a gesture lasts. The last reported viewport is remembered, so the same
 * one isn't passed on twice in a row. A camera is reported only once the map has settled within
 * the zoom limit.
 */
import { isSameJson } from '@zenqo/contracts/json.ts'
import type { Stop, Time } from '@zenqo/contracts/time.ts'
import { MAP_MAX_ZOOM } from '../geometry/projection.ts'
import type { MapKit, MapView } from '../mapkit/types.ts'
import { cameraOf, readViewport, regionFor, type Viewport } from '../mapkit/viewport.ts'
import { type Camera, clampCamera } from '../view/camera.ts'

const GESTURE_SAMPLE_MS = 100
const OVER_ZOOM_TOLERANCE = 0.05

/** A map in its element, with the framework that made it. */
export interface Stage {
  kit: MapKit
  map: MapView
  container: HTMLElement
}

export const colorSchemeFor = ({ Map: { ColorSchemes } }: MapKit, isDark: boolean) =>
  isDark ? ColorSchemes.Dark : ColorSchemes.Light

/** Null while the container is too small. */
export function openMap(kit: MapKit, container: HTMLElement, camera: Camera, isDark: boolean): Stage | null {
  const region = regionFor(kit, clampCamera(camera), container)
  if (!region) return null
  const map = new kit.Map(container, {
    mapType: kit.Map.MapTypes.Standard,
    colorScheme: colorSchemeFor(kit, isDark),
    region,
    showsZoomControl: true,
    showsCompass: kit.FeatureVisibility.Hidden,
    showsScale: kit.FeatureVisibility.Hidden,
    showsMapTypeControl: false,
    isRotationEnabled: false,
    pointOfInterestFilter: kit.PointOfInterestFilter.excludingAllCategories,
  })
  const viewport = readViewport(map, container)
  if (viewport && map.cameraDistance > 0) {
    // Each zoom level halves the distance. A map that opens three levels below the maximum gets 2
    // ** -3, so it may come as close as an eighth of its present distance.
    const closestDistance = map.cameraDistance * 2 ** (viewport.zoom - MAP_MAX_ZOOM)
    map.cameraZoomRange = new kit.CameraZoomRange(closestDistance)
  }
  return { kit, map, container }
}

export interface ViewportListeners {
  onViewport(viewport: Viewport): void
  onGestureStart(): void
  onGestureEnd(): void
  /** The map has come to rest. */
  onCamera(camera: Camera): void
}

/** Reports the viewport at once, ten times a second during a gesture, and after every change. */
export function followViewport({ kit, map, container }: Stage, time: Time, listeners: ViewportListeners): Stop {
  let frame: number | null = null
  let isStopped = false
  let reported: Viewport | null = null

  // Null once stopped, so that a map event that still comes in reports nothing.
  const currentViewport = () => (isStopped ? null : readViewport(map, container))

  function report(viewport = currentViewport()) {
    // A gesture ends with two events for the same viewport.
    if (!viewport || isSameJson(viewport, reported)) return
    reported = viewport
    listeners.onViewport(viewport)
  }
  function startGesture() {
    // Zooming and scrolling can both start within one gesture. A frame that is already pending
    // means that the start has been announced.
    if (frame !== null || isStopped) return
    listeners.onGestureStart()
    // Makes the first frame take a sample whatever the clock says.
    let sampledAt = -Infinity
    frame = requestAnimationFrame(function sample() {
      // The next frame is requested before the time check, or the first frame that is too early
      // would end the sampling.
      frame = requestAnimationFrame(sample)
      if (time.monotonic() - sampledAt < GESTURE_SAMPLE_MS) return
      sampledAt = time.monotonic()
      report()
    })
  }
  function stopSampling() {
    if (frame !== null) cancelAnimationFrame(frame)
    frame = null
  }
  function endGesture() {
    if (isStopped) return
    // The end is announced before the last viewport is reported, so listeners handle that viewport
    // as one outside a gesture.
    stopSampling()
    listeners.onGestureEnd()
    report()
  }
  function settle() {
    const viewport = currentViewport()
    if (!viewport) return
    // A zoom 0.04 above the maximum is accepted, while 0.06 above it is moved back without
    // animation. The camera beyond the limit isn't passed on.
    if (viewport.zoom > MAP_MAX_ZOOM + OVER_ZOOM_TOLERANCE) {
      const region = regionFor(kit, clampCamera(cameraOf(viewport)), container)
      if (region) map.setRegionAnimated(region, false)
      return
    }
    report(viewport)
    listeners.onCamera(cameraOf(viewport))
  }

  map.addEventListener('zoom-start', startGesture)
  map.addEventListener('scroll-start', startGesture)
  map.addEventListener('zoom-end', endGesture)
  map.addEventListener('scroll-end', endGesture)
  map.addEventListener('region-change-end', settle)
  const observer = new ResizeObserver(() => report())
  observer.observe(container)
  // The listener is called before this function returns, so it can't rely on having the stop
  // function yet.
  report()
  return () => {
    isStopped = true
    stopSampling()
    observer.disconnect()
  }
}
