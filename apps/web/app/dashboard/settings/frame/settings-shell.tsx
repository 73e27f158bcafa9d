/*
 * Turns the current section and subpage into the settings page: navigation items, title, back link
 * and the views that are mounted. Visited sections and the form subpage stay mounted but hidden,
 * so what was typed there is kept; other subpages unmount when they are left. One controller feeds
 * both the save bar and the leave guard, and the guard sees section choices, link clicks and the
 * back link before the route changes.
 */
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useState } from 'react'
import { useConnectionsNeedAttention } from '../../connections/connections-store.tsx'
import { settingsHref } from '../../navigation/addresses.ts'
import { PageBack } from '../../navigation/page-back.tsx'
import { TopBar } from '../../pieces/top-bar.tsx'
import {
  isSettingsSectionId,
  SETTINGS_SECTION_IDS,
  SETTINGS_SECTION_META,
  SETTINGS_SUBPAGES,
  type SettingsRoute,
} from '../settings-paths.ts'
import { SettingsDirtyProvider, useSettingsDirtyController } from './save-controller.tsx'
import { SettingsLayout } from './settings-layout.tsx'
import { SettingsPanel } from './settings-panel.tsx'
import { useLeaveGuard } from './use-leave-guard.tsx'
import { SECTION_VIEWS, SUBPAGE_VIEWS } from './views.tsx'

/** Stays like a section once it was opened: a menu, a shortcut or the tray can lead away from what was typed there. */
const FORM_SUBPAGE = 'account/workspace'

export interface SettingsShellProps extends Pick<SettingsRoute, 'section' | 'subpage'> {
  vault: boolean
}

/** Another user or workspace gets a new shell, so no view below has to follow a change of scope. */
export function SettingsShell(props: SettingsShellProps) {
  const scope = useDashboardScope()
  if (!scope) return null
  return (
    <SettingsDirtyProvider key={`${scope.userId}:${scope.workspaceId}`}>
      <SettingsShellInner {...props} />
    </SettingsDirtyProvider>
  )
}

function SettingsShellInner({ section, subpage, vault }: SettingsShellProps) {
  const [visited, setVisited] = useState([section])
  // Set during render, so React renders again with the new section before it shows anything. The
  // check ends the repetition. Going from `profile` to `security` makes the list `['profile',
  // 'security']`, and the profile view stays mounted.
  if (!visited.includes(section)) setVisited([...visited, section])
  const [hasOpenedForm, setHasOpenedForm] = useState(false)
  // Nothing sets this back to false, so the form stays mounted until the shell itself is replaced.
  if (subpage === FORM_SUBPAGE && !hasOpenedForm) setHasOpenedForm(true)
  const controller = useSettingsDirtyController()
  const guard = useLeaveGuard(controller)
  const connectionsNeedAttention = useConnectionsNeedAttention()

  // A section that is rejected for the current `vault` value gets neither a tab nor a panel, even
  // if it was visited.
  const sections = SETTINGS_SECTION_IDS.filter(id => isSettingsSectionId(id, vault))
  const items = sections.map(id => ({
    id,
    label: SETTINGS_SECTION_META[id].title,
    icon: SETTINGS_SECTION_META[id].icon,
    needsAttention: id === 'integrations' && connectionsNeedAttention,
  }))
  const { title } = SETTINGS_SECTION_META[section]
  const parentHref = settingsHref(section)

  // Clicks are caught in the capture phase, so the guard can stop one before the link's own
  // handler navigates. While a subpage is open, the section panels are all inactive, though the
  // navigation still marks the parent section as selected.
  return (
    <div className="flex h-full flex-col" onClickCapture={guard.interceptLink}>
      <TopBar aria-hidden="true" />
      <SettingsLayout
        items={items}
        activeId={section}
        onSelect={id => id === section || guard.selectSection(id)}
        title={subpage ? SETTINGS_SUBPAGES[subpage] : title}
        back={
          subpage && (
            <PageBack parentHref={parentHref} parentLabel={title} intercept={() => guard.intercept(parentHref)} />
          )
        }
        controller={controller}
      >
        {sections
          .filter(id => visited.includes(id))
          .map(id => (
            <SettingsPanel key={id} active={id === section && !subpage}>
              {SECTION_VIEWS[id]}
            </SettingsPanel>
          ))}
        {hasOpenedForm && (
          <SettingsPanel active={subpage === FORM_SUBPAGE}>{SUBPAGE_VIEWS[FORM_SUBPAGE]}</SettingsPanel>
        )}
        {subpage && subpage !== FORM_SUBPAGE && <div key={subpage}>{SUBPAGE_VIEWS[subpage]}</div>}
      </SettingsLayout>
      {guard.dialog}
    </div>
  )
}
