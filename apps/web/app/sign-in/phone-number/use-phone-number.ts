import { useEffect, useState } from 'react'
import { fetchRegion } from '../phone-flow/sign-in-api.ts'
import { defaultCountry } from './default-country.ts'
import { type CountryCode, readPhoneField } from './phone-number.ts'

export interface PhoneNumberInput {
  country: CountryCode
  /** Where the user seems to be. */
  detected: CountryCode
  /** What the field for the national number shows. */
  national: string
  /** Takes what was typed or pasted for that country. A whole international number brings its own. */
  setNumber(country: CountryCode, text: string): void
}

/** The two halves of a phone number. `onChange` gets the whole one; `phone` is what became of it. */
export function usePhoneNumber(phone: string, onChange: (phone: string) => void): PhoneNumberInput {
  const { country, detected, choose } = usePhoneCountry()
  const [national, setNational] = useState('')
  return {
    country,
    detected,
    national: phone === '' && !national.startsWith('+') ? '' : national,
    setNumber(chosen, text) {
      const next = readPhoneField(text, chosen)
      choose(next.country)
      setNational(next.national)
      onChange(next.phone)
    },
  }
}

/** The country that the user chose, or seems to be in. */
export function usePhoneCountry(initial: CountryCode | null = null) {
  const [chosen, choose] = useState(initial)
  const [detected, setDetected] = useState(() => defaultCountry(null, navigator.languages))
  useEffect(() => {
    let isShown = true
    void fetchRegion().then(region => isShown && region && setDetected(region))
    return () => {
      isShown = false
    }
  }, [])
  return { country: chosen ?? detected, detected, choose }
}
