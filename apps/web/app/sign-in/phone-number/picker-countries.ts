import { flagOf } from './flags.ts'
import { type CountryCode, dialOf, supportedCountries } from './phone-number.ts'

export interface PickerCountry {
  code: CountryCode
  /** In the display language. */
  name: string
  english: string
  /** Its calling code, with the plus sign. */
  dial: string
  flag: string
}

/** What people also call a country, beside its code. */
const ISO_ALIASES: Readonly<Record<string, CountryCode>> = { uk: 'GB' }

/** The language in which countries can be named, or English. */
export function displayLocale(language: string): string {
  try {
    const [locale] = Intl.getCanonicalLocales(language)
    return locale && Intl.DisplayNames.supportedLocalesOf([locale]).length > 0 ? locale : 'en'
  } catch {
    return 'en'
  }
}

/** All countries, by their names in that language. */
export function pickerCountries(locale = 'en'): PickerCountry[] {
  const names = new Intl.DisplayNames([locale, 'en'], { type: 'region' })
  const englishNames = new Intl.DisplayNames(['en'], { type: 'region' })
  const { compare } = new Intl.Collator([locale, 'en'], { sensitivity: 'base' })
  return supportedCountries()
    .map(code => ({
      code,
      name: names.of(code) ?? code,
      english: englishNames.of(code) ?? code,
      dial: dialOf(code),
      flag: flagOf(code),
    }))
    .toSorted((a, b) => compare(a.name, b.name))
}

/** The order in which the picker lists countries. Without a search, the detected one comes first, set apart. */
export function pickerRows(
  countries: readonly PickerCountry[],
  detected: CountryCode,
  query: string,
): { pinned: PickerCountry | null; rows: readonly PickerCountry[] } {
  const wanted = fold(query)
  if (wanted === '') {
    const pinned = countries.find(({ code }) => code === detected) ?? null
    return { pinned, rows: countries.filter(country => country !== pinned) }
  }
  const matching = countries.filter(country => matchesCountry(country, query))
  const isNamed = (country: PickerCountry) => isCodeOf(country, wanted)
  return { pinned: null, rows: [...matching.filter(isNamed), ...matching.filter(country => !isNamed(country))] }
}

/** By calling code, by its own code, or by how any word of its name begins. */
export function matchesCountry(country: PickerCountry, query: string): boolean {
  const wanted = fold(query)
  const digits = wanted.replace(/^\+\s*/, '').replace(/\s/g, '')
  if (/^\d+$/.test(digits)) return country.dial.slice(1).startsWith(digits)
  if (wanted.startsWith('+')) return false
  return (
    isCodeOf(country, wanted) ||
    [country.name, country.english].some(name => {
      const folded = fold(name)
      return folded.startsWith(wanted) || folded.split(/[^\p{L}\p{N}]+/u).some(word => word.startsWith(wanted))
    })
  )
}

const isCodeOf = ({ code }: PickerCountry, folded: string) =>
  code.toLowerCase() === folded || ISO_ALIASES[folded] === code

/** Without case and accents. */
const fold = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase().trim()
