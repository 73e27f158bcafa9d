import { useEffect, useRef } from 'react'
import { CountryPicker } from './country-picker.tsx'
import { exampleFor } from './phone-number.ts'
import type { PhoneNumberInput } from './use-phone-number.ts'

export const IMESSAGE_ICON = '/settings/imessage.svg'

export interface PhoneFieldProps {
  id: string
  input: PhoneNumberInput
  /** A request is on its way, and the number stays as it is. */
  busy: boolean
  /** Shows no flag. Default: false. */
  plain?: boolean
  /** Takes the focus when it appears. Default: false. */
  autoFocus?: boolean
}

/** The country and the national part of a phone number, in one frame. */
export function PhoneField({ id, input, busy, plain = false, autoFocus = false }: PhoneFieldProps) {
  const { country, detected, national, setNumber } = input
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (autoFocus) field.current?.focus()
  }, [autoFocus])
  return (
    <CountryPicker
      value={country}
      detected={detected}
      disabled={busy}
      plain={plain}
      onChange={chosen => setNumber(chosen, national)}
      className="flex h-12 items-center gap-3 rounded-lg border border-hairline-strong bg-surface-1 px-3.5 transition-colors focus-within:border-ink-4"
    >
      <input
        ref={field}
        id={id}
        type="tel"
        autoComplete="tel"
        placeholder={exampleFor(country)}
        value={national}
        readOnly={busy}
        onChange={event => setNumber(country, event.target.value)}
        className="h-full min-w-0 grow bg-transparent text-lg text-ink-1 tabular-nums outline-hidden placeholder:text-ink-5"
      />
    </CountryPicker>
  )
}
