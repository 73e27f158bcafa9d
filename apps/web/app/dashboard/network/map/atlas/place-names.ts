import type { Stop } from '@zenqo/contracts/time.ts'
import type { LatLngLiteral, Map as LeafletMap, Point, ZoomAnimEvent } from 'leaflet'
import { boxesOverlap } from '../geometry/boxes.ts'
import { nearestCopy } from '../geometry/projection.ts'
import type { PlaceLabel } from './ground/place-labels.ts'

const REFRESH_MS = 120
/** Names are added this far beyond the view, as a share of its size. */
const PADDING = 0.25
/** Of the text alone, without a city's dot. */
const TEXT_HEIGHT_PX = 14
/** A name already shows when the zoom is this little below its `minZ`. */
const ZOOM_TOLERANCE = 0.001

interface PlaceName {
  element: HTMLElement
  position: LatLngLiteral
}

function moveTo({ element }: PlaceName, { x, y }: Point) {
  // With a 3D transform, each name would get a compositing layer of its own.
  element.style.transform = `translate(${x}px, ${y}px)`
}

/** A name that sticks out from under a marker is only clutter. */
function hideCovered(names: readonly HTMLElement[], markerPane: HTMLElement) {
  const markers = Array.from(markerPane.children, element => element.getBoundingClientRect())
  const texts = names.map(name => {
    const { left, right, bottom } = name.getBoundingClientRect()
    return { left, top: bottom - TEXT_HEIGHT_PX, right, bottom }
  })
  for (const [index, name] of names.entries()) {
    name.classList.toggle(
      'is-covered',
      markers.some(box => boxesOverlap(box, texts[index]!, 2)),
    )
  }
}

/** Shows the names in view as elements, which keep their size and stay sharp at every zoom. */
export function showPlaceNames(map: LeafletMap, loading: Promise<readonly PlaceLabel[]>): Stop {
  const pane = map.createPane('names')
  const shown = new Map<PlaceLabel, PlaceName>()
  /** Hidden, for the next names: adding or removing an element makes the browser restyle the whole pane. */
  const spare: HTMLElement[] = []
  let labels: readonly PlaceLabel[] = []
  let refreshedAt = 0
  let isStopped = false
  pane.setAttribute('aria-hidden', 'true')

  function show(label: PlaceLabel, position: LatLngLiteral) {
    const element = spare.pop() ?? pane.appendChild(document.createElement('div'))
    const className = `zenqo-atlas-name zenqo-atlas-${label.kind} leaflet-zoom-animated`
    Object.assign(element, { className, textContent: label.name, hidden: false })
    const name = { element, position }
    shown.set(label, name)
    moveTo(name, map.latLngToLayerPoint(position))
  }

  function refresh() {
    if (isStopped) return
    refreshedAt = performance.now()
    const z = map.getZoom() + ZOOM_TOLERANCE
    const center = map.getCenter()
    const bounds = map.getBounds().pad(PADDING)
    const previous = new Map(shown)
    shown.clear()
    for (const label of labels) {
      const position = { lat: label.latitude, lng: nearestCopy(label.longitude, center.lng) }
      if (z < label.minZ || z >= label.maxZ || !bounds.contains(position)) continue
      const name = previous.get(label)
      if (name?.position.lng === position.lng) {
        shown.set(label, name)
        previous.delete(label)
      } else show(label, position)
    }
    // What is left is hidden only now, since an element that is used again at once wouldn't fade in.
    for (const { element } of previous.values()) {
      element.hidden = true
      spare.push(element)
    }
    // Once the names are laid out. Measured at once, they would need a layout of their own.
    requestAnimationFrame(() => setTimeout(coverNames))
  }

  function coverNames() {
    if (isStopped) return
    hideCovered(
      Array.from(shown.values(), ({ element }) => element),
      map.getPane('markerPane')!,
    )
  }

  function moveAll() {
    for (const name of shown.values()) moveTo(name, map.latLngToLayerPoint(name.position))
  }

  /** Leaflet's style sheet animates the names to where they are at the end of the zoom. */
  function moveToTarget({ center, zoom }: ZoomAnimEvent) {
    const middle = map.containerPointToLayerPoint(map.getSize().divideBy(2))
    const shift = middle.subtract(map.project(center, zoom))
    for (const name of shown.values()) moveTo(name, map.project(name.position, zoom).add(shift).round())
  }

  let trailing: ReturnType<typeof setTimeout> | undefined
  function refreshSoon() {
    clearTimeout(trailing)
    trailing = setTimeout(refresh, Math.max(0, refreshedAt + REFRESH_MS - performance.now()))
  }
  map.on('zoom viewreset', moveAll)
  map.on('zoomanim', moveToTarget)
  map.on('move moveend', refreshSoon)
  map.on('layeradd layerremove', ({ layer }) => layer.options.pane === 'markerPane' && refreshSoon())
  void loading.then(loaded => {
    labels = loaded
    refresh()
  })
  return () => {
    isStopped = true
  }
}
