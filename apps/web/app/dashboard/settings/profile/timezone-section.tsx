import { Combobox } from '@zenqo/ui/forms/combobox.tsx'
import { Switch } from '@zenqo/ui/forms/switch.tsx'
import { useTimezone, type TimezoneMode } from '@zenqo/ui/time/timezone-provider.tsx'
import { useState } from 'react'
import { SettingsGroup, SettingsRow } from '../../pieces/settings-rows.tsx'
import { useSettingsViewReady } from '../frame/settings-panel.tsx'
import { ErrorLine, Note } from '../parts/notices.tsx'

const PICKER_ID = 'timezone-selection'
const COPY = {
  automatic: 'Set automatically',
  automaticHint: "Uses your device's time-zone setting.",
  automaticSwitch: 'Set time zone automatically',
  timezone: 'Time zone',
  caption: (timezone: string) => `Calendar times and Qiro's texts use ${timezone}.`,
}

const zoneChoices = () =>
  Intl.supportedValuesOf('timeZone').map(value => ({ value, label: value.replaceAll('_', ' ') }))

export function TimezoneSection() {
  const { timezone, detected, mode, error, pending, setTimezone, refresh } = useTimezone()
  const [choices] = useState(zoneChoices)
  useSettingsViewReady(mode !== null || error !== null, error ? 'error' : 'content')
  // A failed save comes back as the provider's `error`, shown below.
  const save = (zone: string | null, next: TimezoneMode) => zone && setTimezone(zone, next).catch(() => {})
  return (
    <>
      <SettingsGroup>
        <SettingsRow label={COPY.automatic} description={COPY.automaticHint}>
          <Switch
            aria-label={COPY.automaticSwitch}
            checked={mode === 'automatic'}
            disabled={pending || mode === null || detected === null}
            onCheckedChange={on => void (on ? save(detected, 'automatic') : save(timezone, 'manual'))}
          />
        </SettingsRow>
        <SettingsRow label={COPY.timezone} htmlFor={PICKER_ID}>
          <Combobox
            id={PICKER_ID}
            ariaLabel={COPY.timezone}
            className="w-60"
            value={timezone}
            options={choices}
            disabled={pending || mode !== 'manual'}
            onSelect={zone => void save(zone, 'manual')}
          />
        </SettingsRow>
      </SettingsGroup>
      <Note className="mt-3">{COPY.caption(timezone)}</Note>
      {error && (
        <ErrorLine className="mt-3" disabled={pending} onRetry={refresh}>
          {error}
        </ErrorLine>
      )}
    </>
  )
}
