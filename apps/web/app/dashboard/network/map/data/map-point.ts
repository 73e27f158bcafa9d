import type { LatLng } from '../geometry/projection.ts'

/** A contact with coordinates. */
export interface MapPoint extends LatLng {
  id: string
  /** Shared by the contacts whose coordinates round to the same point. */
  placeId: string
  fullName: string
  photoUrl: string | null
  locationCity: string | null
  locationCountry: string | null
  locationName: string | null
  currentTitle: string | null
  currentCompanyName: string | null
  /** In milliseconds since 1970. */
  lastTouchAt: number | null
}

const collator = new Intl.Collator()

/** By code unit, whatever the locale. */
export const compareText = (a: string, b: string) => Number(a > b) - Number(a < b)

const touchedAt = ({ lastTouchAt }: MapPoint) => lastTouchAt ?? Number.MIN_SAFE_INTEGER

/** Touched last first, then by name. */
export const compareClosestFirst = (a: MapPoint, b: MapPoint) =>
  touchedAt(b) - touchedAt(a) || collator.compare(a.fullName, b.fullName) || compareText(a.id, b.id)

/** Such a contact stands at the middle of a country, where nobody may live. */
export const countryOnly = ({ locationCity, locationCountry }: MapPoint) =>
  !locationCity?.trim() && Boolean(locationCountry?.trim())

export const isFinitePoint = ({ latitude, longitude }: LatLng) =>
  Number.isFinite(latitude) && Number.isFinite(longitude)
