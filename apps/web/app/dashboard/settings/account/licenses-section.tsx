import { FONT_LICENSES } from '@zenqo/ui/styles/font-licenses.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { SettingsGroup } from '../../pieces/settings-rows.tsx'
import { useSettingsViewReady } from '../frame/settings-panel.tsx'
import { Note } from '../parts/notices.tsx'
import { Icon } from '../parts/rows.tsx'

const LEDE = 'Font licenses included with Zenqo.'

export function LicensesSection() {
  useSettingsViewReady(true)
  return (
    <>
      <Note>{LEDE}</Note>
      <SettingsGroup>
        {FONT_LICENSES.map(({ name, text }) => (
          <details key={name} data-settings-divider className="group border-b border-hairline">
            <summary
              className={`type-row-dense flex min-h-13 cursor-pointer list-none items-center justify-between rounded-lg px-4 text-ink-1 -outline-offset-2 ${focusRing}`}
            >
              {name}
              <Icon name="navigation.disclosure" className="text-ink-4 transition-transform group-open:rotate-90" />
            </summary>
            <pre className="type-caption px-4 pb-4 wrap-anywhere whitespace-pre-wrap text-ink-3">{text}</pre>
          </details>
        ))}
      </SettingsGroup>
    </>
  )
}
