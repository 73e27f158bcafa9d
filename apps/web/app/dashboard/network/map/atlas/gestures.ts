import { type Stop, systemTime, type Timer } from '@zenqo/contracts/time.ts'
import type { Map as LeafletMap } from 'leaflet'
import type { MapEvents } from '../mapkit/types.ts'
import { followWheel } from './wheel-zoom.ts'

/** A click waits this long, since it may be the first half of a double click. */
const DOUBLE_CLICK_MS = 220

export type Emit = <Type extends keyof MapEvents>(type: Type, event: MapEvents[Type]) => void

/** Translates Leaflet's events into the framework's. */
export function reportGestures(map: LeafletMap, emit: Emit): Stop {
  let gesture: 'scroll' | 'zoom' | null = null
  // A wheel zoom sets the view on every frame, and Leaflet reports each as a finished move.
  let isWheeling = false
  let tapTimer: Timer | undefined

  function start(kind: 'scroll' | 'zoom') {
    if (gesture) return
    gesture = kind
    emit(`${kind}-start`, {})
  }
  function end() {
    if (isWheeling) return
    const kind = gesture
    gesture = null
    if (kind) emit(`${kind}-end`, {})
    emit('region-change-end', {})
  }

  map.on({
    zoomstart: () => start('zoom'),
    movestart: () => start('scroll'),
    moveend: end,
    click({ originalEvent: { pageX: x, pageY: y } }) {
      tapTimer?.cancel()
      tapTimer = systemTime.after(DOUBLE_CLICK_MS, () => emit('single-tap', { pointOnPage: { x, y } }))
    },
    dblclick: () => tapTimer?.cancel(),
  })
  // Leaflet focuses the map by script on every press, which the browser takes for keyboard focus.
  const element = map.getContainer()
  element.addEventListener('pointerdown', () => element.classList.add('is-pointed'))
  element.addEventListener('blur', () => element.classList.remove('is-pointed'))
  const stopWheel = followWheel(map, {
    onStart() {
      isWheeling = true
      start('zoom')
    },
    onEnd() {
      isWheeling = false
      end()
    },
  })
  return () => {
    tapTimer?.cancel()
    stopWheel()
  }
}
