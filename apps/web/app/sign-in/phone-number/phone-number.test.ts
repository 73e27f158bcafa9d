/*
 * Pins down, by pairs of input and result, how typed text becomes an international number, how a
 * plus sign brings its own country, which country is the default, and how the picker searches and
 * orders its list. Nothing is stubbed: the functions run on the real phone number and language
 * data.
 */
import { describe, expect, test } from 'vitest'
import { defaultCountry } from './default-country.ts'
import { flagOf } from './flags.ts'
import {
  composePhone,
  type CountryCode,
  nationalInput,
  phoneDigits,
  prettyPhone,
  readPhoneField,
  splitInternational,
} from './phone-number.ts'
import { pickerCountries, pickerRows } from './picker-countries.ts'

// '0612' is too short to be valid, so composePhone joins calling code and digits itself: the
// leading zero goes for FR and stays for IT.
test.each<[CountryCode, string, string]>([
  ['FR', '06 12 34 56 78', '+33 6 12 34 56 78'],
  ['FR', '0612', '+33 612'],
  ['IT', '0612', '+39 0612'],
  ['US', ' ', ''],
])('%s with "%s" is the number "%s"', (country, national, phone) => {
  expect(composePhone(country, national)).toBe(phone)
})

// '+1 234' fits several countries and is too short to tell them apart, so the preferred CA wins.
// '0033' has no plus sign and counts as national text.
test.each<[string, CountryCode, ReturnType<typeof splitInternational>]>([
  ['+44 7400 123456', 'US', { country: 'GB', national: '7400123456' }],
  ['+1 234', 'CA', { country: 'CA', national: '234' }],
  ['+', 'US', null],
  ['0033 6 12', 'US', null],
])('"%s" typed for %s', (value, preferred, result) => {
  expect(splitInternational(value, preferred)).toEqual(result)
})

test.each([
  ['+44 7400 123456', 'GB', '7400123456', '+44 7400 123456'],
  ['+49 151 23456789', 'DE', '15123456789', '+49 1512 3456789'],
  ['+33 ', 'US', '+33 ', ''],
])('"%s", typed key by key into a field for US', (text, country, national, phone) => {
  let field: ReturnType<typeof readPhoneField> = { country: 'US', national: '', phone: '' }
  // Each result is fed back as the next text, as the real field does. The plus sign has to survive
  // in `national` until the country is known, or the remaining digits would be read as a US
  // number.
  for (const key of text) field = readPhoneField(field.national + key, field.country)
  // Blanks in the national part don't matter here, so it is reduced to digits, unless it still
  // begins with a plus sign.
  expect({ ...field, national: field.national.replace(/^(?!\+).*/, phoneDigits) }).toEqual({ country, national, phone })
})

test('what is typed keeps digits and blanks, and is shown in groups where the way is known', () => {
  expect(nationalInput('6 12-34x')).toBe('6 1234')
  expect(['33612345678', '0612345678', ' +1 201 '].map(prettyPhone)).toEqual([
    '+33 6 12 34 56 78',
    '06 12 34 56 78',
    '+1 201',
  ])
})

// 'uk' is no supported code, so the language decides. In the third row 'es-419' has a region that
// isn't two letters, '!' is no valid language tag, and 'pt' expands to Brazil.
test.each([
  ['de', ['fr'], 'DE'],
  ['uk', ['fr'], 'FR'],
  [null, ['es-419', '!', 'pt'], 'BR'],
  [null, [], 'US'],
])('region %s and languages %j give %s', (region, languages, country) => {
  expect(defaultCountry(region, languages)).toBe(country)
})

describe('the picker', () => {
  const countries = pickerCountries()
  const search = (query: string, detected: CountryCode = 'FR') => {
    const { pinned, rows } = pickerRows(countries, detected, query)
    return { pinned: pinned?.code ?? null, codes: rows.map(({ code }) => code) }
  }

  test('shows the detected country first, once', () => {
    const { pinned, codes } = search('')
    expect(pinned).toBe('FR')
    expect(codes).not.toContain('FR')
    expect(codes).toHaveLength(countries.length - 1)
    expect(flagOf('fr')).toBe('🇫🇷')
  })

  // A plus sign allows only digits after it, which is why '+france' finds nothing. 'cote' matches
  // without its accent, and 'states' matches a later word of the name.
  test.each([
    ['+ 33', ['FR']],
    ['+france', []],
    ['cote', ['CI']],
    ['states', ['US']],
  ])('finds "%s"', (query, expected) => {
    expect(search(query).codes).toEqual(expected)
  })

  test('puts the country whose code it is before those whose name begins so', () => {
    expect(search('uk').codes.slice(0, 2)).toEqual(['GB', 'UA'])
  })
})
