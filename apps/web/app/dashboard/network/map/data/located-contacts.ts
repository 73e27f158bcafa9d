import { decodeHtmlEntities } from '@zenqo/contracts/html-entities.ts'
import { inNetworkSql } from '@zenqo/hooks/records/network.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { createKeptItems, type KeptItems } from '../../../search/kept-items.ts'
import type { KeptRows } from '../../../search/searched.ts'
import { cached } from '../tiles/cached.ts'
import { placeIdOf } from '../tiles/places.ts'
import type { MapPoint } from './map-point.ts'

/** `createMapPointReader` takes the values in this order. */
const LOCATED: KeptRows = {
  table: 'contacts',
  // NaN, which a stored number may be, lies beyond infinity.
  where: `NOT is_archived AND NOT is_self AND ${inNetworkSql()}
    AND latitude > '-Infinity' AND latitude < 'Infinity' AND longitude > '-Infinity' AND longitude < 'Infinity'`,
  shown: {
    id: 'id',
    photoUrl: 'photo_url',
    latitude: 'latitude::float8',
    longitude: 'longitude::float8',
    lastTouchAt: `date_part('epoch', last_touch_at) * 1000`,
    fullName: 'full_name',
    locationCity: 'location_city',
    locationCountry: 'location_country',
    locationName: 'location_name',
    currentTitle: 'current_title',
    currentCompanyName: 'current_company_name',
  },
}

type Text = string | null
type Values = [id: string, photo: Text, latitude: number, longitude: number, touch: number | null, ...texts: Text[]]

/** Most texts have no entities, and a large network has a million texts. */
const decode = (text: Text | undefined) => (text?.includes('&') ? decodeHtmlEntities(text) : (text ?? null))

function createMapPointReader() {
  /** Thousands of people live in one city, and the row of each brings a copy of its name. */
  const texts = new Map<string, string>()
  function shared(text: Text | undefined): Text {
    const decoded = decode(text)
    return decoded && cached(texts, decoded, () => decoded)
  }

  return (values: readonly unknown[]): MapPoint => {
    const [id, photoUrl, latitude, longitude, lastTouchAt, name, city, country, location, title, company] =
      values as Values
    return {
      id,
      placeId: placeIdOf({ latitude, longitude }),
      fullName: decode(name) ?? '',
      photoUrl,
      latitude,
      longitude,
      locationCity: shared(city),
      locationCountry: shared(country),
      locationName: shared(location),
      currentTitle: shared(title),
      currentCompanyName: shared(company),
      lastTouchAt,
    }
  }
}

const kept = new WeakMap<AdmittedDb, KeptItems<MapPoint>>()

/** The people of the network who have coordinates. They stay in memory, so that the map soon opens again. */
export function locatedContacts(db: AdmittedDb): KeptItems<MapPoint> {
  const { userId, workspaceId } = db.admission.admission
  return cached(kept, db, () => createKeptItems({ db, userId, workspaceId, kept: LOCATED }, createMapPointReader()))
}
