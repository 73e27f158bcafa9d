/*
 * Maps each settings section and subpage to the element that shows it. The elements are created
 * once, when the module loads, so the shell can't hand them props; a change such as a panel
 * becoming active reaches them through context. Both records are keyed by the id types, so an id
 * without a view is a type error.
 */
import type { ReactElement } from 'react'
import { AccountSection } from '../account/account-section.tsx'
import { LicensesSection } from '../account/licenses-section.tsx'
import { AppearanceSection } from '../appearance/appearance-section.tsx'
import { PublicCardEditor } from '../card/public-card-editor.tsx'
import { DangerSection } from '../deletion/danger-section.tsx'
import { ExportDataSection } from '../export/export-data-section.tsx'
import { SettingsConnections } from '../integrations/settings-connections.tsx'
import { InvitationsSection } from '../invitations/invitations-section.tsx'
import { ProfileSection } from '../profile/profile-section.tsx'
import { TimezoneSection } from '../profile/timezone-section.tsx'
import { SecuritySection } from '../security/security-section.tsx'
import type { SettingsSectionId, SettingsSubpage } from '../settings-paths.ts'
import { TrustedSection } from '../trusted/trusted-section.tsx'
import { VaultSection } from '../vault/vault-section.tsx'
import { WorkspaceSection } from '../workspace/workspace-section.tsx'
import { useSettingsViewReady } from './settings-panel.tsx'

// Elements rather than components: React skips an unchanged element, so hidden sections don't render with the shell.

export const SECTION_VIEWS: Record<SettingsSectionId, ReactElement> = {
  profile: <ProfileSection />,
  vault: <VaultSection />,
  trusted: <TrustedSection />,
  integrations: <SettingsConnections />,
  appearance: <AppearanceSection />,
  security: <SecuritySection />,
  account: <AccountSection />,
}

/**
 * The shell puts these outside a `SettingsPanel`, except `account/workspace`, so the context's
 * default applies and they count as visible as soon as they mount. It also keys them by subpage,
 * so a move from one to another mounts a new view.
 */
export const SUBPAGE_VIEWS: Record<SettingsSubpage, ReactElement> = {
  'profile/card': <PublicCardEditor defaultOpen />,
  'profile/timezone': <TimezoneSection />,
  'profile/username': <EmptySubpage />,
  'trusted/blocked': <TrustedSection blocked />,
  'security/session': <EmptySubpage />,
  'account/workspace': <WorkspaceSection />,
  'account/invites': <InvitationsSection />,
  'account/delete': <DangerSection />,
  'account/export': <ExportDataSection />,
  'account/licenses': <LicensesSection />,
}

/** It must still report ready, or a start at this address would never lift the startup veil. */
function EmptySubpage() {
  // The readiness doesn't wait for data, as there is none to load.
  useSettingsViewReady(true, 'empty')
  return null
}
