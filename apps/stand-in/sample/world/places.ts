export interface Place {
  city: string
  country: string
  countryCode: string
  latitude: number
  longitude: number
  timezone: string
  /** Where most names of the people there come from; a key of `names.ts`. */
  names: Culture
}
export type Culture =
  | 'english'
  | 'dutch'
  | 'german'
  | 'nordic'
  | 'french'
  | 'spanish'
  | 'italian'
  | 'portuguese'
  | 'polish'
  | 'baltic'
  | 'greek'
  | 'turkish'
  | 'arabic'
  | 'hebrew'
  | 'nigerian'
  | 'eastAfrican'
  | 'southAfrican'
  | 'indian'
  | 'chinese'
  | 'japanese'
  | 'korean'
  | 'southeastAsian'

const PLACES: [string, string, string, number, number, string, Culture][] = [
  ['London', 'United Kingdom', 'GB', 51.5072, -0.1276, 'Europe/London', 'english'],
  ['Edinburgh', 'United Kingdom', 'GB', 55.9533, -3.1883, 'Europe/London', 'english'],
  ['Dublin', 'Ireland', 'IE', 53.3498, -6.2603, 'Europe/Dublin', 'english'],
  ['Amsterdam', 'Netherlands', 'NL', 52.3676, 4.9041, 'Europe/Amsterdam', 'dutch'],
  ['Rotterdam', 'Netherlands', 'NL', 51.9244, 4.4777, 'Europe/Amsterdam', 'dutch'],
  ['Antwerp', 'Belgium', 'BE', 51.2194, 4.4025, 'Europe/Brussels', 'dutch'],
  ['Berlin', 'Germany', 'DE', 52.52, 13.405, 'Europe/Berlin', 'german'],
  ['Hamburg', 'Germany', 'DE', 53.5511, 9.9937, 'Europe/Berlin', 'german'],
  ['Munich', 'Germany', 'DE', 48.1351, 11.582, 'Europe/Berlin', 'german'],
  ['Zurich', 'Switzerland', 'CH', 47.3769, 8.5417, 'Europe/Zurich', 'german'],
  ['Vienna', 'Austria', 'AT', 48.2082, 16.3738, 'Europe/Vienna', 'german'],
  ['Stockholm', 'Sweden', 'SE', 59.3293, 18.0686, 'Europe/Stockholm', 'nordic'],
  ['Oslo', 'Norway', 'NO', 59.9139, 10.7522, 'Europe/Oslo', 'nordic'],
  ['Copenhagen', 'Denmark', 'DK', 55.6761, 12.5683, 'Europe/Copenhagen', 'nordic'],
  ['Paris', 'France', 'FR', 48.8566, 2.3522, 'Europe/Paris', 'french'],
  ['Lyon', 'France', 'FR', 45.764, 4.8357, 'Europe/Paris', 'french'],
  ['Madrid', 'Spain', 'ES', 40.4168, -3.7038, 'Europe/Madrid', 'spanish'],
  ['Barcelona', 'Spain', 'ES', 41.3874, 2.1686, 'Europe/Madrid', 'spanish'],
  ['Milan', 'Italy', 'IT', 45.4642, 9.19, 'Europe/Rome', 'italian'],
  ['Lisbon', 'Portugal', 'PT', 38.7223, -9.1393, 'Europe/Lisbon', 'portuguese'],
  ['Warsaw', 'Poland', 'PL', 52.2297, 21.0122, 'Europe/Warsaw', 'polish'],
  ['Tallinn', 'Estonia', 'EE', 59.437, 24.7536, 'Europe/Tallinn', 'baltic'],
  ['Athens', 'Greece', 'GR', 37.9838, 23.7275, 'Europe/Athens', 'greek'],
  ['Istanbul', 'Türkiye', 'TR', 41.0082, 28.9784, 'Europe/Istanbul', 'turkish'],
  ['Cairo', 'Egypt', 'EG', 30.0444, 31.2357, 'Africa/Cairo', 'arabic'],
  ['Dubai', 'United Arab Emirates', 'AE', 25.2048, 55.2708, 'Asia/Dubai', 'arabic'],
  ['Tel Aviv', 'Israel', 'IL', 32.0853, 34.7818, 'Asia/Jerusalem', 'hebrew'],
  ['Lagos', 'Nigeria', 'NG', 6.5244, 3.3792, 'Africa/Lagos', 'nigerian'],
  ['Nairobi', 'Kenya', 'KE', -1.2921, 36.8219, 'Africa/Nairobi', 'eastAfrican'],
  ['Cape Town', 'South Africa', 'ZA', -33.9249, 18.4241, 'Africa/Johannesburg', 'southAfrican'],
  ['Mumbai', 'India', 'IN', 19.076, 72.8777, 'Asia/Kolkata', 'indian'],
  ['Bengaluru', 'India', 'IN', 12.9716, 77.5946, 'Asia/Kolkata', 'indian'],
  ['Singapore', 'Singapore', 'SG', 1.3521, 103.8198, 'Asia/Singapore', 'chinese'],
  ['Shanghai', 'China', 'CN', 31.2304, 121.4737, 'Asia/Shanghai', 'chinese'],
  ['Tokyo', 'Japan', 'JP', 35.6762, 139.6503, 'Asia/Tokyo', 'japanese'],
  ['Seoul', 'South Korea', 'KR', 37.5665, 126.978, 'Asia/Seoul', 'korean'],
  ['Jakarta', 'Indonesia', 'ID', -6.2088, 106.8456, 'Asia/Jakarta', 'southeastAsian'],
  ['Ho Chi Minh City', 'Vietnam', 'VN', 10.8231, 106.6297, 'Asia/Ho_Chi_Minh', 'southeastAsian'],
  ['Sydney', 'Australia', 'AU', -33.8688, 151.2093, 'Australia/Sydney', 'english'],
  ['Auckland', 'New Zealand', 'NZ', -36.8509, 174.7645, 'Pacific/Auckland', 'english'],
  ['San Francisco', 'United States', 'US', 37.7749, -122.4194, 'America/Los_Angeles', 'english'],
  ['New York', 'United States', 'US', 40.7128, -74.006, 'America/New_York', 'english'],
  ['Boston', 'United States', 'US', 42.3601, -71.0589, 'America/New_York', 'english'],
  ['Toronto', 'Canada', 'CA', 43.6532, -79.3832, 'America/Toronto', 'english'],
  ['Montreal', 'Canada', 'CA', 45.5019, -73.5674, 'America/Toronto', 'french'],
  ['Mexico City', 'Mexico', 'MX', 19.4326, -99.1332, 'America/Mexico_City', 'spanish'],
  ['Bogotá', 'Colombia', 'CO', 4.711, -74.0721, 'America/Bogota', 'spanish'],
  ['São Paulo', 'Brazil', 'BR', -23.5558, -46.6396, 'America/Sao_Paulo', 'portuguese'],
  ['Santiago', 'Chile', 'CL', -33.4489, -70.6693, 'America/Santiago', 'spanish'],
]

export const places: readonly Place[] = PLACES.map(
  ([city, country, countryCode, latitude, longitude, timezone, names]) => ({
    city,
    country,
    countryCode,
    latitude,
    longitude,
    timezone,
    names,
  }),
)

export function placeOf(city: string): Place {
  const place = places.find(place => place.city === city)
  if (!place) throw new Error(`No place ${city}`)
  return place
}
