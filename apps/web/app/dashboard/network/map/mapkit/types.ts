/*
 * Describes the map framework as the rest of the map sees it, so that the hosted and the built-in
 * map are interchangeable. `MapKit` is the entry point: its constructors make the view,
 * annotations, overlays and coordinates, which then go into the methods of `MapView`.
 * `HostedMapKit` adds the authorization and status events that just the script's framework has.
 */
import type { LatLng } from '../geometry/projection.ts'

// The members of MapKit JS that the map uses. The built-in map in `../atlas` provides exactly these.

export interface CoordinateSpan {
  /**
   * In degrees, from edge to edge of the region.
   */
  latitudeDelta: number
  longitudeDelta: number
}

export interface CoordinateRegion {
  center: LatLng
  span: CoordinateSpan
}

export interface CameraZoomRange {
  /**
   * Distance shrinks as the map zooms in, so this minimum is what limits the closest zoom.
   */
  minCameraDistance: number
}

export interface AnnotationOptions {
  /**
   * Comes back as `data` on the annotation, which lets a `select` listener tell which tile was
   * chosen.
   */
  data?: { tileKey: string }
  calloutEnabled?: boolean
  animates?: boolean
  enabled?: boolean
  collisionMode?: string
  displayPriority?: number
  accessibilityLabel?: string
}

/** An element whose bottom center stands at a coordinate. */
export interface Annotation {
  coordinate: LatLng
  selected: boolean
  readonly data: { tileKey: string } | null
}

export interface Style {
  lineWidth: number
  lineCap: 'round'
  lineJoin: 'round'
  strokeColor: string
  strokeOpacity: number
}

export interface PolylineOverlay {
  points: readonly LatLng[]
  style: Style
}

/** Returns "" for a tile without an image. */
export type TileUrl = (x: number, y: number, z: number) => string

export interface TileOverlayOptions {
  minimumZ: number
  maximumZ: number
  opacity: number
}

/**
 * Opaque: callers just keep it to add it to a view and remove it again.
 */
export type TileOverlay = object

export interface PagePoint {
  x: number
  y: number
}

export interface MapEvents {
  'zoom-start': unknown
  'zoom-end': unknown
  'scroll-start': unknown
  'scroll-end': unknown
  'region-change-end': unknown
  /**
   * The annotation can be absent or null, so a listener has to check before reading its `data`.
   */
  select: { annotation?: Annotation | null }
  'single-tap': { pointOnPage?: PagePoint | null }
}

export interface MapOptions {
  mapType: string
  colorScheme: string
  region: CoordinateRegion
  showsZoomControl: boolean
  showsCompass: string
  showsScale: string
  showsMapTypeControl: boolean
  isRotationEnabled: boolean
  pointOfInterestFilter: unknown
}

export interface MapView {
  readonly region: CoordinateRegion
  /**
   * The literal type rules out animated moves at compile time.
   */
  setRegionAnimated(region: CoordinateRegion, animated: false): void
  /** Halves with each zoom level. */
  readonly cameraDistance: number
  cameraZoomRange: CameraZoomRange
  colorScheme: string
  mapType: string
  addAnnotation(annotation: Annotation): void
  removeAnnotation(annotation: Annotation): void
  addOverlays(overlays: PolylineOverlay[]): void
  removeOverlays(overlays: PolylineOverlay[]): void
  addTileOverlay(overlay: TileOverlay): void
  removeTileOverlay(overlay: TileOverlay): void
  /**
   * Takes page coordinates, the same kind that `single-tap` delivers in `pointOnPage`.
   */
  convertPointOnPageToCoordinate(point: PagePoint): LatLng
  /**
   * The event name fixes the payload type: `select` gives an annotation, while `zoom-end` gives
   * `unknown`, which can't be read without a check.
   */
  addEventListener<Type extends keyof MapEvents>(type: Type, listener: (event: MapEvents[Type]) => void): void
  destroy(): void
}

/**
 * Constructors and constants are members of the loaded object, so code needs the result of
 * `loadMapKit` before it can create even a coordinate.
 */
export interface MapKit {
  Map: {
    new (container: HTMLElement, options: MapOptions): MapView
    ColorSchemes: Record<'Dark' | 'Light', string>
    MapTypes: Record<'Standard' | 'MutedStandard', string>
  }
  Annotation: {
    new (coordinate: LatLng, createElement: () => HTMLElement, options: AnnotationOptions): Annotation
    CollisionMode: Record<'None', string>
  }
  /**
   * With `enabled` fixed to false, lines don't respond to input.
   */
  PolylineOverlay: new (points: readonly LatLng[], options: { style: Style; enabled: false }) => PolylineOverlay
  TileOverlay: new (url: TileUrl, options: TileOverlayOptions) => TileOverlay
  Style: new (options: Style) => Style
  Coordinate: new (latitude: number, longitude: number) => LatLng
  CoordinateSpan: new (latitudeDelta: number, longitudeDelta: number) => CoordinateSpan
  CoordinateRegion: new (center: LatLng, span: CoordinateSpan) => CoordinateRegion
  CameraZoomRange: new (minCameraDistance: number) => CameraZoomRange
  FeatureVisibility: Record<'Hidden', string>
  PointOfInterestFilter: { excludingAllCategories: unknown }
}

/** The framework that the script provides, which must be authorized before it draws. */
export interface HostedMapKit extends MapKit {
  /**
   * `done` may be called long after the callback returns, which gives the loader time to retry a
   * token request.
   */
  init(options: { authorizationCallback(done: (token: string) => void): void; language: string }): void
  /**
   * `status` is a plain string, so the loader compares it with exact texts such as "Too Many
   * Requests" and "Refreshed".
   */
  addEventListener(type: 'error' | 'configuration-change', listener: (event: { status: string }) => void): void
}
