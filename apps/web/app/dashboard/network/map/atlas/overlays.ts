/*
 * Puts markers, lines and image tiles on a Leaflet map behind the framework's overlay interfaces.
 * Markers and lines each wrap one Leaflet layer, and `showNear` moves it to the copy of the world
 * around the given center. They remember that center, so that a coordinate or points set later
 * land on the same copy. Tile overlays repeat with the grid and need no such step.
 */
import { type Coords, divIcon, type DoneCallback, type Marker, marker, type Polyline, polyline } from 'leaflet'
import { type LatLng, nearestCopy } from '../geometry/projection.ts'
import type {
  Annotation,
  AnnotationOptions,
  PolylineOverlay,
  Style,
  TileOverlayOptions,
  TileUrl,
} from '../mapkit/types.ts'
import { SteadyGrid } from './steady-grid.ts'

// The world repeats sideways. Markers and lines exist once, on the copy that is nearest to the view's center.

export class AtlasAnnotation implements Annotation {
  static readonly CollisionMode = { None: 'none' }
  readonly layer: Marker
  readonly data: Annotation['data']
  selected = false
  #coordinate: LatLng
  #centerLongitude = 0

  constructor(coordinate: LatLng, createElement: () => HTMLElement, { data, enabled = true }: AnnotationOptions) {
    this.#coordinate = coordinate
    this.data = data ?? null
    this.layer = marker([coordinate.latitude, coordinate.longitude], {
      icon: divIcon({ html: createElement(), className: 'zenqo-atlas-marker', iconSize: undefined }),
      interactive: enabled,
      keyboard: false,
      riseOnHover: enabled,
      pane: enabled ? 'markerPane' : 'shadowPane',
    })
  }

  get coordinate() {
    return this.#coordinate
  }

  set coordinate(coordinate) {
    this.#coordinate = coordinate
    this.showNear(this.#centerLongitude)
  }

  showNear(centerLongitude: number) {
    this.#centerLongitude = centerLongitude
    // With the view centered on -170, a marker at 179 is drawn at -181, 11 degrees away instead of
    // 349.
    const position = { lat: this.#coordinate.latitude, lng: nearestCopy(this.#coordinate.longitude, centerLongitude) }
    if (!this.layer.getLatLng().equals(position)) this.layer.setLatLng(position)
  }
}

export class AtlasPolyline implements PolylineOverlay {
  // Points are rounded to whole pixels. Smoothing by less than a pixel would leave that as a wobble.
  readonly layer: Polyline = polyline([], { interactive: false, smoothFactor: 1 })
  #points: readonly LatLng[] = []
  #style!: Style
  #centerLongitude = 0
  /**
   * In degrees, a multiple of 360. Null means that the current points have not been handed to
   * Leaflet yet.
   */
  #shift: number | null = null

  constructor(points: readonly LatLng[], { style }: { style: Style }) {
    // Goes through the setters, which fill the layer as well as the fields.
    this.points = points
    this.style = style
  }

  get points() {
    return this.#points
  }

  set points(points) {
    this.#points = points
    // Without this, new points on the same copy would leave `showNear` at its early return, and
    // the old line would stay.
    this.#shift = null
    this.showNear(this.#centerLongitude)
  }

  get style() {
    return this.#style
  }

  set style(style) {
    this.#style = style
    const { lineWidth, lineCap, lineJoin, strokeColor, strokeOpacity } = style
    this.layer.setStyle({ weight: lineWidth, lineCap, lineJoin, color: strokeColor, opacity: strokeOpacity })
  }

  showNear(centerLongitude: number) {
    this.#centerLongitude = centerLongitude
    // Halfway between the two ends; a line without points counts as 0.
    const middle = ((this.#points[0]?.longitude ?? 0) + (this.#points.at(-1)?.longitude ?? 0)) / 2
    // The line moves as a whole, so it isn't torn apart. From 170 to 190 its middle is 180; for a
    // center of -170, -350 / 360 rounds to -1, and the line runs from -190 to -170.
    const shift = 360 * Math.round((centerLongitude - middle) / 360)
    if (shift === this.#shift) return
    this.#shift = shift
    this.layer.setLatLngs(this.#points.map(({ latitude, longitude }) => [latitude, longitude + shift]))
  }
}

export class AtlasTileOverlay extends SteadyGrid {
  readonly #url: TileUrl

  constructor(url: TileUrl, { minimumZ, maximumZ, opacity }: TileOverlayOptions) {
    super({ minZoom: minimumZ, maxZoom: maximumZ, opacity, zIndex: 2 })
    this.#url = url
  }

  protected override createTile({ x, y, z }: Coords, done: DoneCallback) {
    const image = Object.assign(new Image(), { alt: '' })
    image.addEventListener('load', () => done(undefined, image))
    image.addEventListener('error', () => done(new Error('An overlay tile failed to load'), image))
    // A task each: the function may render its tile, and a screenful at once would stall a gesture.
    setTimeout(() => {
      // Leaflet attaches the tile after this method returns, so one that is detached by now was
      // removed before its turn, and its URL is never asked for.
      if (!image.isConnected) return
      const url = this.#url(x, y, z)
      // An image without a source is drawn with a frame.
      image.hidden = !url
      // With a source, the listeners above report the tile as done. Without one neither event
      // would fire, so it is reported here.
      if (url) image.src = url
      else done(undefined, image)
    })
    return image
  }
}
