import 'leaflet/dist/leaflet.css'
import './atlas.css'
import type { LatLng } from '../geometry/projection.ts'
import type { CoordinateSpan, MapKit, Style } from '../mapkit/types.ts'
import { AtlasMap } from './atlas-map.ts'
import { AtlasAnnotation, AtlasPolyline, AtlasTileOverlay } from './overlays.ts'

/** Turns a function that builds a plain record into the constructor that the framework has in its place. */
function recordConstructor<Args extends unknown[], Value extends object>(build: (...args: Args) => Value) {
  return function (...args: Args) {
    return build(...args)
  } as unknown as new (...args: Args) => Value
}

/** A world map that ships with the application and needs no network. */
export const atlasKit: MapKit = {
  Map: AtlasMap,
  Annotation: AtlasAnnotation,
  PolylineOverlay: AtlasPolyline,
  TileOverlay: AtlasTileOverlay,
  Style: recordConstructor((options: Style) => ({ ...options })),
  Coordinate: recordConstructor((latitude: number, longitude: number) => ({ latitude, longitude })),
  CoordinateSpan: recordConstructor((latitudeDelta: number, longitudeDelta: number) => ({
    latitudeDelta,
    longitudeDelta,
  })),
  CoordinateRegion: recordConstructor((center: LatLng, span: CoordinateSpan) => ({ center, span })),
  CameraZoomRange: recordConstructor((minCameraDistance: number) => ({ minCameraDistance })),
  FeatureVisibility: { Hidden: 'hidden' },
  PointOfInterestFilter: { excludingAllCategories: null },
}
