import { MAP_LENS_PARAM, MAP_NEAR_PARAM } from '../../../navigation/map-address.ts'
import type { LatLng } from '../geometry/projection.ts'
import { DEFAULT_MOVE_PERIOD, type MovePeriod } from '../moves/moves.ts'
import { placeIdOf } from '../tiles/places.ts'
import { type Camera, isCamera } from './camera.ts'
import { type Lens, parseLens } from './lens.ts'

const NEAR_ZOOM = 8
const NEAR_PATTERN = /^(-?\d{1,2}(?:\.\d{1,6})?),(-?\d{1,3}(?:\.\d{1,6})?)$/

/** Only `lens` and `near` travel in the address. */
export interface MapViewState {
  lens: Lens
  selectedListId: string | null
  /** Shows only the people around this point. */
  near: LatLng | null
  /** Where a link asked the map to open; from then on it follows the map. */
  camera: Camera | null
  period: MovePeriod
}

export function parseNear(text: string | null): LatLng | null {
  const [, latitude, longitude] = NEAR_PATTERN.exec(text ?? '') ?? []
  const near = { latitude: Number(latitude), longitude: Number(longitude) }
  return isCamera({ ...near, zoom: NEAR_ZOOM }) ? near : null
}

export function initialMapView(params: URLSearchParams | null): MapViewState {
  const near = parseNear(params?.get(MAP_NEAR_PARAM) ?? null)
  return {
    lens: parseLens(params?.get(MAP_LENS_PARAM) ?? null),
    selectedListId: null,
    near,
    camera: near && { ...near, zoom: NEAR_ZOOM },
    period: DEFAULT_MOVE_PERIOD,
  }
}

export const nearParam = ({ near }: MapViewState) => near && placeIdOf(near)
export const lensParam = ({ lens }: MapViewState) => (lens === 'people' ? null : lens)
