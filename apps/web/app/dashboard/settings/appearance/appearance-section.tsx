import { useDeviceAppearance } from '@zenqo/ui/appearance/device-appearance-provider.tsx'
import { useTheme } from '@zenqo/ui/appearance/theme-provider.tsx'
import { SegmentedControl } from '@zenqo/ui/forms/segmented-control.tsx'
import { Switch } from '@zenqo/ui/forms/switch.tsx'
import { SettingsGroup, SettingsRow } from '../../pieces/settings-rows.tsx'
import { useSettingsViewReady } from '../frame/settings-panel.tsx'
import { StatusLine } from '../parts/notices.tsx'

const COPY = {
  theme: 'Theme',
  onDevice: 'On this device',
  textSize: 'Text size',
  motion: 'Reduce motion',
  bySystem: 'Enabled in your device settings.',
}
const THEME_OPTIONS = [
  { id: 'system', label: 'System' },
  { id: 'light', label: 'Light' },
  { id: 'dark', label: 'Dark' },
] as const
const TEXT_SIZE_OPTIONS = [
  { id: 'default', label: 'Default' },
  { id: 'large', label: 'Large' },
] as const

export function AppearanceSection() {
  const { theme, setTheme } = useTheme()
  const device = useDeviceAppearance()
  useSettingsViewReady(true)
  return (
    <>
      <SettingsGroup>
        <SettingsRow icon="action.appearance" label={COPY.theme} description={COPY.onDevice}>
          <SegmentedControl
            variant="pills"
            ariaLabel={COPY.theme}
            options={THEME_OPTIONS}
            value={theme}
            onChange={setTheme}
          />
        </SettingsRow>
        <SettingsRow icon="action.expand" label={COPY.textSize}>
          <SegmentedControl
            variant="pills"
            ariaLabel={COPY.textSize}
            options={TEXT_SIZE_OPTIONS}
            value={device.textSize}
            onChange={device.setTextSize}
          />
        </SettingsRow>
        <SettingsRow
          icon="action.minimize"
          label={COPY.motion}
          description={device.systemReduceMotion && COPY.bySystem}
        >
          <Switch
            aria-label={COPY.motion}
            checked={device.systemReduceMotion || device.reduceMotion}
            disabled={device.systemReduceMotion}
            onCheckedChange={on => device.setReduceMotion(on)}
          />
        </SettingsRow>
      </SettingsGroup>
      {device.saveError && <StatusLine className="mt-3 text-warning">{device.saveError}</StatusLine>}
    </>
  )
}
