import { type CountryCode, supportedCountry } from './phone-number.ts'

const FALLBACK: CountryCode = 'US'

/** `region`: where the user's connection comes from, as far as known. */
export const defaultCountry = (region: string | null, languages: readonly string[]): CountryCode =>
  supportedCountry(region) ?? deviceCountry(languages)

/** The country of the first language that names one. */
export function deviceCountry(languages: readonly string[]): CountryCode {
  for (const language of languages) {
    const country = supportedCountry(regionOf(language))
    if (country) return country
  }
  return FALLBACK
}

function regionOf(language: string) {
  try {
    return new Intl.Locale(language).maximize().region
  } catch {
    return null
  }
}
