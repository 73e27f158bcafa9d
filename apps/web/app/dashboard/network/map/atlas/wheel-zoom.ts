import type { Stop } from '@zenqo/contracts/time.ts'
import type { LatLng, Map as LeafletMap, Point } from 'leaflet'
import { clamp } from '../geometry/projection.ts'

const LEVELS_PER_WHEEL_PX = 1 / 260
/** A trackpad's pinch arrives as a wheel with the Control key, in much smaller steps. */
const LEVELS_PER_PINCH_PX = 1 / 70
const LINE_HEIGHT_PX = 20
const EASING_MS = 60
const IDLE_MS = 140

/** Zooms around the pointer on every frame. Leaflet's own handler steps four times a second, which stutters on a trackpad. */
export function followWheel(map: LeafletMap, gesture: { onStart(): void; onEnd(): void }): Stop {
  let zoom: { target: number; anchor: LatLng; pointer: Point; wheeledAt: number; steppedAt: number } | null = null
  let frame = 0

  function onWheel(event: WheelEvent) {
    event.preventDefault()
    const pixels = event.deltaY * (event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? 1 : LINE_HEIGHT_PX)
    const change = -pixels * (event.ctrlKey ? LEVELS_PER_PINCH_PX : LEVELS_PER_WHEEL_PX)
    const target = clamp((zoom?.target ?? map.getZoom()) + change, map.getMinZoom(), map.getMaxZoom())
    const pointer = map.mouseEventToContainerPoint(event)
    // Reading the anchor again under a resting pointer would add up rounding errors to a drift.
    const anchor = zoom?.pointer.equals(pointer) ? zoom.anchor : map.containerPointToLatLng(pointer)
    const now = performance.now()
    if (!zoom) {
      gesture.onStart()
      frame = requestAnimationFrame(step)
    }
    zoom = { target, anchor, pointer, wheeledAt: now, steppedAt: zoom?.steppedAt ?? now }
  }

  function step() {
    if (!zoom) return
    const now = performance.now()
    const left = (zoom.target - map.getZoom()) * Math.exp((zoom.steppedAt - now) / EASING_MS)
    const hasArrived = Math.abs(left) < 0.003
    const z = hasArrived ? zoom.target : zoom.target - left
    zoom.steppedAt = now
    if (z !== map.getZoom()) {
      const center = map.project(zoom.anchor, z).subtract(zoom.pointer).add(map.getSize().divideBy(2))
      map.setView(map.unproject(center, z), z, { animate: false })
    }
    if (hasArrived && now - zoom.wheeledAt > IDLE_MS) {
      zoom = null
      gesture.onEnd()
    } else frame = requestAnimationFrame(step)
  }

  const element = map.getContainer()
  element.addEventListener('wheel', onWheel, { passive: false })
  return () => {
    element.removeEventListener('wheel', onWheel)
    cancelAnimationFrame(frame)
  }
}
