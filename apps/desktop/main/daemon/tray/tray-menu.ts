/*
 * Turns a tray model into the list of menu items and ties each click to one of the given actions.
 * It keeps no state, so labels and disabled items are only as fresh as the model, and the menu has
 * to be built again when the model changes.
 */
import type { AttentionProvider } from '@zenqo/contracts/desktop/connections-attention.ts'
import type { MenuItem, ShellImage } from '../../../platform/desktop-shell.ts'
import type { DotColor } from './status-dot.ts'
import type { TrayModel } from './tray-model.ts'

export interface TrayActions {
  onSignIn(): void
  onQuit(): void
  /** Opens the main window, at a path of the app page if one is given. */
  onOpenApp(route?: string): void
  onAskQiro(): void
  onSyncNow(): void
  onFeedback(): void
  onInstallUpdate(): void
  onCheckForUpdates(): void
}

export const INTEGRATIONS = '/dashboard/settings/integrations'
const SEPARATOR: MenuItem = { kind: 'separator' }

export function buildTrayMenu(
  model: TrayModel,
  actions: TrayActions,
  icons: { dots: Record<DotColor, ShellImage>; providers: Record<AttentionProvider, ShellImage> },
): MenuItem[] {
  const { title, subtitle, color, fixes, syncing, updateReady } = model
  // Shows the state and cannot be clicked, hence disabled and without an `onClick`.
  const header: MenuItem = {
    kind: 'action',
    label: title,
    secondLine: subtitle,
    icon: icons.dots[color],
    enabled: false,
  }
  // Made before the branch because both menus end with it.
  const quit = item('Quit zenqo', actions.onQuit, { shortcut: 'CommandOrControl+Q' })
  if (model.signedOut) return [header, SEPARATOR, item('Sign in to zenqo…', actions.onSignIn), SEPARATOR, quit]

  // Fixes stand directly under the header. Without a waiting update its separator is left out too,
  // so that two separators never meet.
  return [
    header,
    ...fixes.map(({ key, label, provider }) =>
      item(label, () => actions.onOpenApp(fixRoute(provider, key)), { icon: icons.providers[provider] }),
    ),
    ...(updateReady === null ? [] : [SEPARATOR, item(`Restart to update to ${updateReady}`, actions.onInstallUpdate)]),
    SEPARATOR,
    item('Open zenqo', () => actions.onOpenApp(), { shortcut: 'CommandOrControl+O' }),
    item('Ask Qiro…', actions.onAskQiro, { shortcut: 'CommandOrControl+N' }),
    SEPARATOR,
    item(syncing ? 'Syncing…' : 'Sync now', actions.onSyncNow, { shortcut: 'CommandOrControl+R', enabled: !syncing }),
    item('Integrations…', () => actions.onOpenApp(INTEGRATIONS), fixes.length > 0 ? { icon: icons.dots.orange } : {}),
    item('Settings…', () => actions.onOpenApp('/dashboard/settings'), { shortcut: 'CommandOrControl+,' }),
    SEPARATOR,
    { kind: 'about', label: 'About zenqo' },
    item('Check for updates…', actions.onCheckForUpdates),
    item('Send feedback…', actions.onFeedback),
    SEPARATOR,
    quit,
  ]
}

/**
 * The key is encoded because it may hold characters with a meaning in a query: `app:a&b c` becomes
 * `app%3Aa%26b%20c`, where a bare `&` would cut it short. WhatsApp goes to its code instead, and
 * its key is not used.
 */
const fixRoute = (provider: AttentionProvider, key: string) =>
  provider === 'whatsapp' ? `${INTEGRATIONS}?mcp_qr=whatsapp` : `${INTEGRATIONS}?fix=${encodeURIComponent(key)}`

function item(
  label: string,
  onClick: () => void,
  more: { shortcut?: string; icon?: ShellImage; enabled?: boolean } = {},
): MenuItem {
  return { kind: 'action', label, onClick, ...more }
}
