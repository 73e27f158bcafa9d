import type { Stop } from '@zenqo/contracts/time.ts'
import { divIcon, type Map as LeafletMap, type Marker, marker } from 'leaflet'
import { boxesOverlap } from '../geometry/boxes.ts'
import { nearestCopy } from '../geometry/projection.ts'
import type { PlaceLabel } from './ground/place-labels.ts'

const PANE = 'names'
const REFRESH_MS = 120
/** Names are added this far beyond the view, as a share of its size. */
const PADDING = 0.25

function createName({ kind, name, latitude, longitude }: PlaceLabel): Marker {
  const html = Object.assign(document.createElement('span'), { textContent: name })
  const icon = divIcon({ html, className: `zenqo-atlas-${kind}`, iconSize: undefined })
  return marker([latitude, longitude], { icon, pane: PANE, interactive: false, keyboard: false })
}

/** A name that sticks out from under a marker is only clutter. */
function hideCovered(names: readonly HTMLElement[], markerPane: HTMLElement) {
  const markers = Array.from(markerPane.children, element => element.getBoundingClientRect())
  const texts = names.map(name => name.firstElementChild!.getBoundingClientRect())
  for (const [index, name] of names.entries()) {
    name.classList.toggle(
      'is-covered',
      markers.some(box => boxesOverlap(box, texts[index]!, 2)),
    )
  }
}

/** Shows the names in view as elements, which keep their size and stay sharp at every zoom. */
export function showPlaceNames(map: LeafletMap, loading: Promise<readonly PlaceLabel[]>): Stop {
  const shown = new Map<PlaceLabel, Marker>()
  let labels: readonly PlaceLabel[] = []
  let refreshedAt = 0
  let isStopped = false
  map.createPane(PANE).setAttribute('aria-hidden', 'true')

  function refresh() {
    if (isStopped) return
    refreshedAt = performance.now()
    const [z, center, bounds] = [map.getZoom() + 0.001, map.getCenter(), map.getBounds().pad(PADDING)]
    for (const label of labels) {
      const position = { lat: label.latitude, lng: nearestCopy(label.longitude, center.lng) }
      const name = shown.get(label)
      if (z < label.minZ || z >= label.maxZ || !bounds.contains(position)) {
        name?.remove()
        shown.delete(label)
      } else if (!name) shown.set(label, createName(label).setLatLng(position).addTo(map))
      else if (!name.getLatLng().equals(position)) name.setLatLng(position)
    }
    hideCovered(
      [...shown.values()].map(name => name.getElement()!),
      map.getPane('markerPane')!,
    )
  }

  let trailing: ReturnType<typeof setTimeout> | undefined
  function refreshSoon() {
    clearTimeout(trailing)
    trailing = setTimeout(refresh, Math.max(0, refreshedAt + REFRESH_MS - performance.now()))
  }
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
