import type { LatLng } from '../geometry/projection.ts'

/** A contact with coordinates. */
export interface MapPoint extends LatLng {
  id: string
  fullName: string
  photoUrl: string | null
  locationCity: string | null
  locationCountry: string | null
  locationName: string | null
  currentTitle: string | null
  currentCompanyName: string | null
  lastTouchAt: Date | null
  createdAt: Date | null
}

const collator = new Intl.Collator()

/** By code unit, whatever the locale. */
export const compareText = (a: string, b: string) => Number(a > b) - Number(a < b)

const touchedAt = ({ lastTouchAt }: MapPoint) => lastTouchAt?.getTime() ?? Number.MIN_SAFE_INTEGER

/** Touched last first, then by name. */
export const compareClosestFirst = (a: MapPoint, b: MapPoint) =>
  touchedAt(b) - touchedAt(a) || collator.compare(a.fullName, b.fullName) || compareText(a.id, b.id)

/** Such a contact stands at the middle of a country, where nobody may live. */
export const countryOnly = ({ locationCity, locationCountry }: MapPoint) =>
  !locationCity?.trim() && Boolean(locationCountry?.trim())

export const isFinitePoint = ({ latitude, longitude }: LatLng) =>
  Number.isFinite(latitude) && Number.isFinite(longitude)
