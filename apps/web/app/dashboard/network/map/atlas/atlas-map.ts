/*
 * Drives a Leaflet map through the interface of a MapKit map, translating regions, camera
 * distances, page points and events. Leaflet's longitudes run on past 180° as the user pans
 * sideways, so they are wrapped on the way out, and annotations and lines are moved to the copy of
 * the world nearest the center. Leaflet's zoom is also one higher than the zoom of the span
 * functions, hence the + 1 and - 1. Colors and the first view are set before any layer is added,
 * and `destroy` must be called to stop the observer and the other listeners.
 */
import type { Stop } from '@zenqo/contracts/time.ts'
import { control, latLngBounds, Map as LeafletMap, svg } from 'leaflet'
import { type LatLng, MAX_LATITUDE, MAX_ZOOM, nearestCopy, wrapLongitude } from '../geometry/projection.ts'
import { spanForZoom, zoomFromSpan } from '../geometry/spans.ts'
import type { CameraZoomRange, CoordinateRegion, MapEvents, MapOptions, MapView, PagePoint } from '../mapkit/types.ts'
import { type Emit, reportGestures } from './gestures.ts'
import { GRID_PX } from './grid.ts'
import { GroundLayer } from './ground-layer.ts'
import type { AtlasAnnotation, AtlasPolyline, AtlasTileOverlay } from './overlays.ts'
import { PALETTES } from './palettes.ts'
import { showPlaceNames } from './place-names.ts'

const ColorSchemes = { Dark: 'dark', Light: 'light' }
const MapTypes = { Standard: 'standard', MutedStandard: 'muted' }
/** The camera's distance in meters at z = 0. */
const WORLD_DISTANCE = 80_000_000
/** Closed at the poles, and as good as endless sideways. */
const WORLD_BOUNDS = latLngBounds([-MAX_LATITUDE, -1e6], [MAX_LATITUDE, 1e6])

/** Leaflet behind the interface of a MapKit map. */
export class AtlasMap implements MapView {
  static readonly ColorSchemes = ColorSchemes
  static readonly MapTypes = MapTypes

  readonly #element = Object.assign(document.createElement('div'), { className: 'zenqo-atlas' })
  readonly #events = new EventTarget()
  /**
   * What has to follow the center from one copy of the world to the next. `#add` and `#remove`
   * keep it in step with the layers on the map.
   */
  readonly #wrapped = new Set<AtlasAnnotation | AtlasPolyline>()
  readonly #ground = new GroundLayer()
  readonly #map: LeafletMap
  readonly #stops: Stop[]
  /**
   * Kept together because a palette depends on both values, while each setter changes only one.
   */
  #look: { colorScheme: string; mapType: string }

  constructor(container: HTMLElement, { colorScheme, mapType, region, showsZoomControl }: MapOptions) {
    // Attached first, because `#minZoom` and `#show` read the element's size, which is 0 outside
    // the document.
    container.append(this.#element)
    const isAnimated = document.documentElement.dataset['motion'] !== 'reduced'
    // `zoomSnap: 0` allows fractional zoom levels; otherwise the span of a region would be rounded
    // to a whole level. `trackResize` is off because the observer below handles changes of size.
    const map = new LeafletMap(this.#element, {
      attributionControl: false,
      zoomControl: false,
      scrollWheelZoom: false,
      boxZoom: false,
      trackResize: false,
      zoomSnap: 0,
      zoomAnimation: isAnimated,
      inertia: isAnimated,
      minZoom: this.#minZoom(),
      maxZoom: MAX_ZOOM + 1,
      maxBounds: WORLD_BOUNDS,
      maxBoundsViscosity: 1,
      renderer: svg({ padding: 1 }),
    })
    this.#map = map
    this.#look = { colorScheme, mapType }
    this.#paint()
    // Leaflet has no center until a first view is set, so the region's own longitude serves as the
    // reference.
    this.#show(region, region.center.longitude)
    map.addLayer(this.#ground).on('move', () => {
      const { lng } = map.getCenter()
      for (const item of this.#wrapped) item.showNear(lng)
    })
    if (showsZoomControl) map.addControl(control.zoom({ position: 'bottomright' }))
    // An observer also reports once when it starts, which `#resize` ignores if the size is
    // unchanged.
    const observer = new ResizeObserver(() => this.#resize())
    observer.observe(this.#element)
    this.#stops = [
      () => observer.disconnect(),
      reportGestures(map, this.#emit),
      showPlaceNames(map, this.#ground.labels),
    ]
  }

  get region(): CoordinateRegion {
    const { lat, lng } = this.#map.getCenter()
    const center = { latitude: lat, longitude: wrapLongitude(lng) }
    const { clientWidth, clientHeight } = this.#element
    // The - 1 undoes the + 1 in `#show`, so reading a region and setting it again doesn't zoom the
    // map.
    const { latitudeDelta, longitudeDelta } = spanForZoom(center, this.#map.getZoom() - 1, clientWidth, clientHeight)
    return { center, span: { latitudeDelta, longitudeDelta } }
  }

  /**
   * The move is immediate, since `#setView` turns animation off. The current center is the
   * reference, so the map goes to the nearest copy of the target and not around the world.
   */
  setRegionAnimated(region: CoordinateRegion) {
    this.#show(region, this.#map.getCenter().lng)
  }

  /**
   * Halves with each level: 80,000,000 m at zoom 0, 40,000,000 m at zoom 1 and 78,125 m at zoom
   * 10.
   */
  get cameraDistance() {
    return WORLD_DISTANCE / 2 ** this.#map.getZoom()
  }

  get cameraZoomRange() {
    return { minCameraDistance: WORLD_DISTANCE / 2 ** this.#map.getMaxZoom() }
  }

  /**
   * The smallest distance sets the highest zoom: 78,125 m gives log2(1024) = 10.
   */
  set cameraZoomRange({ minCameraDistance }: CameraZoomRange) {
    // Rounded, so that a limit meant as a whole level isn't missed by a rounding error.
    this.#map.setMaxZoom(Number(Math.log2(WORLD_DISTANCE / minCameraDistance).toFixed(6)))
  }

  get colorScheme() {
    return this.#look.colorScheme
  }

  set colorScheme(colorScheme) {
    this.#look.colorScheme = colorScheme
    this.#paint()
  }

  get mapType() {
    return this.#look.mapType
  }

  set mapType(mapType) {
    this.#look.mapType = mapType
    this.#paint()
  }

  addAnnotation(annotation: AtlasAnnotation) {
    annotation.layer.on('click', () => {
      // Set before the event is sent, so listeners already find the annotation selected.
      annotation.selected = true
      this.#emit('select', { annotation })
    })
    this.#add(annotation)
  }

  removeAnnotation(annotation: AtlasAnnotation) {
    // Without a function, `off` drops all click listeners of the layer. If one stayed behind, an
    // annotation that is removed and added again would report each click twice.
    annotation.layer.off('click')
    this.#remove(annotation)
  }

  addOverlays(overlays: AtlasPolyline[]) {
    for (const overlay of overlays) this.#add(overlay)
  }

  removeOverlays(overlays: AtlasPolyline[]) {
    for (const overlay of overlays) this.#remove(overlay)
  }

  /**
   * The overlay is itself a Leaflet layer and isn't moved between copies of the world, so it
   * bypasses `#add`.
   */
  addTileOverlay(overlay: AtlasTileOverlay) {
    this.#map.addLayer(overlay)
  }

  removeTileOverlay(overlay: AtlasTileOverlay) {
    this.#map.removeLayer(overlay)
  }

  convertPointOnPageToCoordinate({ x, y }: PagePoint): LatLng {
    const { left, top } = this.#element.getBoundingClientRect()
    // Page points include the scroll position, but the element's rectangle is relative to the
    // viewport: y = 900 with a scroll of 300 and a top of 50 is 550 px down the map.
    const { lat, lng } = this.#map.containerPointToLatLng([x - scrollX - left, y - scrollY - top])
    return { latitude: lat, longitude: wrapLongitude(lng) }
  }

  addEventListener<Type extends keyof MapEvents>(type: Type, listener: (event: MapEvents[Type]) => void) {
    // Listeners get the detail, not the event. Each call wraps the listener in a new function, so
    // one that is added twice is also called twice.
    this.#events.addEventListener(type, event => listener((event as CustomEvent<MapEvents[Type]>).detail))
  }

  destroy() {
    for (const stop of this.#stops) stop()
    // Leaflet ends a running zoom animation by a timer, which throws on a map that was removed meanwhile.
    Object.assign(this.#map, { _animatingZoom: false }).remove()
    this.#element.remove()
  }

  /**
   * An arrow function, because it is handed to `reportGestures` on its own and must keep its
   * `this`.
   */
  readonly #emit: Emit = (type, detail) => void this.#events.dispatchEvent(new CustomEvent(type, { detail }))

  #add(item: AtlasAnnotation | AtlasPolyline) {
    // Placed before it is added; otherwise it could sit on a distant copy of the world until the
    // next move.
    item.showNear(this.#map.getCenter().lng)
    this.#wrapped.add(item)
    this.#map.addLayer(item.layer)
  }

  #remove(item: AtlasAnnotation | AtlasPolyline) {
    this.#wrapped.delete(item)
    this.#map.removeLayer(item.layer)
  }

  #show({ center, span }: CoordinateRegion, nearLongitude: number) {
    // Only the longitude span and the element's width set the zoom; the latitude span isn't used.
    const z = zoomFromSpan(span.longitudeDelta, this.#element.clientWidth) + 1
    this.#setView(center.latitude, nearestCopy(center.longitude, nearLongitude), z)
  }

  /** Without `reset`, Leaflet pans by whole pixels, and the remembered camera would drift. */
  #setView(latitude: number, longitude: number, z: number) {
    const exactly = { animate: false, reset: true }
    this.#map.setView([latitude, longitude], z, exactly)
  }

  /** The world must cover the element. */
  #minZoom() {
    // If the longer side is four times `GRID_PX`, the result is log2(4) = 2. Including `GRID_PX`
    // in the maximum keeps it at 0 for smaller elements, and avoids the logarithm of 0 for hidden
    // ones.
    return Math.log2(Math.max(this.#element.clientWidth, this.#element.clientHeight, GRID_PX) / GRID_PX)
  }

  #resize() {
    const { clientWidth, clientHeight } = this.#element
    // An element without width is hidden, and resizing to nothing would lose the camera.
    if (clientWidth === 0 || this.#map.getSize().equals([clientWidth, clientHeight])) return
    // Read before `invalidateSize`, which with `pan: false` leaves the map's corner in place and
    // so shifts its center.
    const { lat, lng } = this.#map.getCenter()
    this.#map.invalidateSize({ pan: false })
    this.#setView(lat, lng, Math.max(this.#map.getZoom(), this.#minZoom()))
    // Comes after the view is set: if the limit rose above the current zoom, Leaflet would start a
    // zoom of its own.
    this.#map.setMinZoom(this.#minZoom())
  }

  #paint() {
    // Any scheme other than light paints dark, and any map type other than muted paints standard.
    const palettes = this.#look.colorScheme === ColorSchemes.Light ? PALETTES.light : PALETTES.dark
    const palette = this.#look.mapType === MapTypes.MutedStandard ? palettes.muted : palettes.standard
    const { sea, temperate, cityName, countryName } = palette
    // The ground layer gets the CSS colors as a callback, so it determines when they are applied.
    this.#ground.setPalette(palette, () => {
      for (const [name, color] of Object.entries({ sea, halo: temperate, city: cityName, country: countryName })) {
        this.#element.style.setProperty(`--atlas-${name}`, color)
      }
    })
  }
}
