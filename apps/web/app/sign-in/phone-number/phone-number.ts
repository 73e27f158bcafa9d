import {
  type CountryCode,
  getCountries,
  getCountryCallingCode,
  isSupportedCountry,
  parsePhoneNumberFromString,
} from 'libphonenumber-js/min'

export type { CountryCode }

/** In these countries, a number that begins with 0 keeps it in its international form. */
const KEEPS_TRUNK_ZERO: readonly CountryCode[] = ['IT', 'SM', 'VA']

const EXAMPLES: { readonly [country in CountryCode]?: string } = {
  FR: '6 12 34 56 78',
  DE: '151 23456789',
  GB: '7400 123456',
  US: '201 555 0123',
  CA: '506 234 5678',
  ES: '612 34 56 78',
  IT: '312 345 6789',
  BE: '470 12 34 56',
  CH: '78 123 45 67',
  NL: '6 12345678',
  PK: '301 2345678',
  IN: '81234 56789',
  AE: '50 123 4567',
}

export const supportedCountries = getCountries
export const dialOf = (country: CountryCode): string => `+${getCountryCallingCode(country)}`
/** What a number of that country looks like. */
export const exampleFor = (country: CountryCode): string => EXAMPLES[country] ?? 'Number'

export const phoneDigits = (value: string): string => value.replace(/\D/g, '')
/** What a field for a national number keeps of what is typed. */
export const nationalInput = (value: string): string => value.replace(/[^\d\s]/g, '')

/** A known country, from its two letters in either case. */
export function supportedCountry(value: string | null | undefined): CountryCode | null {
  const code = value?.trim().toUpperCase() ?? ''
  return /^[A-Z]{2}$/.test(code) && isSupportedCountry(code) ? code : null
}

/** The international number that the server gets; empty without digits. */
export function composePhone(country: CountryCode, national: string): string {
  const digits = phoneDigits(national)
  if (digits === '') return ''
  const number = parsePhoneNumberFromString(digits, country)
  if (number?.isValid()) return number.formatInternational()
  return `${dialOf(country)} ${KEEPS_TRUNK_ZERO.includes(country) ? digits : digits.replace(/^0+/, '')}`
}

/**
 * The country and the national part of a number that begins with a plus sign; null for any other text. `preferred`
 * wins where several countries share the calling code and the number doesn't tell which it is.
 */
export function splitInternational(
  value: string,
  preferred: CountryCode,
): { country: CountryCode; national: string } | null {
  if (!value.trim().startsWith('+')) return null
  const number = parsePhoneNumberFromString(value.replace(/[^\d+]/g, ''))
  if (!number) return null
  const isPreferred = getCountryCallingCode(preferred) === number.countryCallingCode
  const country = number.country ?? (isPreferred ? preferred : number.getPossibleCountries()[0])
  return country ? { country, national: number.nationalNumber } : null
}

/**
 * What a field for a national number makes of its text. A whole international number brings its own country. Until that
 * can be told, the field keeps the plus sign, and there is no number yet.
 */
export function readPhoneField(
  text: string,
  chosen: CountryCode,
): { country: CountryCode; national: string; phone: string } {
  const international = splitInternational(text, chosen)
  if (!international && text.trimStart().startsWith('+')) {
    return { country: chosen, national: `+${nationalInput(text)}`, phone: '' }
  }
  const { country, national } = international ?? { country: chosen, national: nationalInput(text) }
  return { country, national, phone: composePhone(country, national) }
}

const inPairs = (digits: string) => digits.replace(/(\d\d)(?=\d)/g, '$1 ')

/** A number as people write it, where the way is known. */
export function prettyPhone(value: string): string {
  const digits = phoneDigits(value)
  if (/^33\d{9}$/.test(digits)) return `+33 ${digits[2]} ${inPairs(digits.slice(3))}`
  return /^0\d{9}$/.test(digits) ? inPairs(digits) : value.trim()
}
