/*
 * Shows the combobox with a working choice of time zone, and with empty, unknown and disabled
 * values.
 */
import { useState } from 'react'
import { Combobox } from '../../../src/forms/combobox.tsx'
import { Stack } from '../../layout.tsx'

/**
 * Only the label loses its underscores: America/New_York reads "America/New York" but keeps its
 * value.
 */
const ZONES = Intl.supportedValuesOf('timeZone').map(value => ({ value, label: value.replaceAll('_', ' ') }))

export function TimeZone() {
  const [zone, setZone] = useState('Europe/Zurich')
  return <Combobox ariaLabel="Time zone" value={zone} options={ZONES} onSelect={setZone} />
}

/**
 * "Mars/Olympus" is in none of the options.
 */
export const EmptyUnknownAndDisabled = () => (
  <Stack>
    <Combobox ariaLabel="Empty" value="" placeholder="Choose a time zone" options={ZONES} onSelect={() => {}} />
    <Combobox ariaLabel="Unknown" value="Mars/Olympus" options={ZONES} onSelect={() => {}} />
    <Combobox ariaLabel="Disabled" value="Europe/Paris" disabled options={ZONES} onSelect={() => {}} />
  </Stack>
)
