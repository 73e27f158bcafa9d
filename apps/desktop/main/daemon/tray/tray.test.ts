/*
 * Checks the tray through the menu and image that a user would see. `start` joins the real status,
 * updater and tray to a fake shell and fake time, and each test then changes one source and reads
 * the menu again. What the page has published is fixed at the start and never notifies, so later
 * changes come from the status, the updater, the credential or the opening of the menu.
 */
import { join } from 'node:path'
import type { DesktopAttention } from '@zenqo/contracts/desktop/connections-attention.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { createUpdater } from '../../shell/updates/updater.ts'
import { createStatus } from '../status.ts'
import { createDaemonTray } from './tray.ts'

const MINUTE = 60_000
/**
 * The key holds a colon, an ampersand and a space, so that a route built without encoding would
 * show.
 */
const slack = { key: 'app:a&b c', label: 'Slack: reconnect', provider: 'slack' as const }
const whatsapp = { key: 'app:whatsapp', label: 'WhatsApp: scan the code', provider: 'whatsapp' as const }

/**
 * `null` stands for a page that has published nothing yet. An empty object stands for a loaded
 * page without issues or a sync of its own.
 */
function start(published: Partial<DesktopAttention> | null = {}) {
  // Made from local parts, not from a UTC string, so that expected texts such as `14:05` hold in
  // any time zone.
  const time = createFakeTime(new Date(2026, 0, 5, 15, 35).getTime())
  // The application's own resources, so that the image test looks at the real files.
  const resourcesDirectory = join(import.meta.dirname, '../../../resources')
  const shell = createFakeShell({ process: { isPackaged: true, resourcesDirectory } })
  const status = createStatus()
  status.setState('idle', 'up to date')
  const updates = createUpdater({ shell, time })
  const attention = published && {
    userId: 'mara',
    ready: true,
    syncing: false,
    lastSyncedAt: null,
    issues: [],
    ...published,
  }
  const onOpenApp = vi.fn()
  // A mock, so that a test can take the credential away after the tray exists.
  const signedIn = vi.fn(() => true)
  const { destroy } = createDaemonTray({
    shell,
    status,
    updates,
    actions: {
      onSignIn() {},
      onQuit() {},
      onOpenApp,
      onAskQiro() {},
      onSyncNow() {},
      onFeedback() {},
      onInstallUpdate() {},
    },
    attention: { get: () => attention, subscribe: () => () => {} },
    signedIn,
    time,
  })
  const tray = shell.trays.created[0]!
  const labels = () => tray.menu.map(item => (item.kind === 'separator' ? '-' : item.label))
  const header = () => {
    const [first] = tray.menu
    return first?.kind === 'action' ? [first.label, first.secondLine] : []
  }
  const minutesAgo = (minutes: number) => time.now() - minutes * MINUTE
  return { time, shell, status, tray, labels, header, minutesAgo, onOpenApp, signedIn, destroy }
}

// The clock stands at 15:35 on 5 January. 90 minutes earlier is 14:05 the same day, and three days
// more give 2 January, which adds the date. Half a minute rounds down to `just now`. In the row
// with `lastSyncedAt`, the daemon's own sync of 5 minutes ago is newer and wins.
test.each([
  // minutes since the last sync; what the page has published; title and second line
  [null, null, 'Checking connections…', 'Open zenqo to refresh'],
  [null, {}, 'Syncing for the first time…', 'You can keep using zenqo'],
  [0.5, {}, 'All set', 'Synced just now'],
  [0.5, { syncing: true }, 'Syncing…', 'Synced just now'],
  [5, { issues: [slack] }, '1 connection needs you', 'Everything else synced 5 min ago'],
  [5, { issues: [slack, whatsapp], ready: false }, '2 connections need you', 'Open zenqo to refresh'],
  [5, { lastSyncedAt: '2026-01-02T09:00:00.000Z' }, 'All set', 'Synced 5 min ago'],
  [90, {}, 'All set', 'Synced 14:05'],
  [3 * 1440 + 90, {}, 'All set', 'Synced 2 Jan, 14:05'],
] as const)('%s min after a sync, with %o: %s, %s', (minutes, published, title, subtitle) => {
  const { status, header, minutesAgo } = start(published as Partial<DesktopAttention> | null)
  if (minutes !== null) status.recordSync(1, minutesAgo(minutes))
  expect(header()).toEqual([title, subtitle])
})

test('the menu shows the time of the moment when it opens', async () => {
  const { time, status, tray, header, minutesAgo } = start()
  status.recordSync(1, minutesAgo(1))
  // Time alone does not rebuild the menu. The sync was 1 minute old and is 11 minutes old when the
  // menu opens.
  await time.advance(10 * MINUTE)
  tray.openMenu()
  expect(header()[1]).toBe('Synced 11 min ago')
})

test('a connection that needs the user leads to its settings', () => {
  const { tray, onOpenApp } = start({ issues: [slack, whatsapp] })
  tray.press(slack.label)
  tray.press(whatsapp.label)
  tray.press('Open zenqo')
  // The empty last entry matters: opening the app from its own item passes no route at all.
  expect(onOpenApp.mock.calls).toEqual([
    ['/dashboard/settings/integrations?fix=app%3Aa%26b%20c'],
    ['/dashboard/settings/integrations?mcp_qr=whatsapp'],
    [],
  ])
})

test('every provider has its image, and so has the tray', () => {
  const providers = ['linkedin', 'whatsapp', 'gmail', 'outlook', 'notion', 'slack', 'granola', 'mcp'] as const
  const { tray } = start({ issues: providers.map(provider => ({ key: provider, label: provider, provider })) })
  const icons = tray.menu.flatMap(item => (item.kind === 'action' && item.icon ? [item.icon] : []))
  // Guards the next line, which a menu without any icons would pass as well. The header and the
  // integrations item add two dots to the eight provider images.
  expect(icons.length).toBeGreaterThan(providers.length)
  expect([tray.image, ...icons].filter(({ isEmpty }) => isEmpty)).toEqual([])
})

test('the whole menu, with an update and while syncing', () => {
  const { shell, status, tray, labels } = start({ issues: [slack] })
  // Kept for the end of the test, where the fixes are gone and the image has to differ.
  const needsUser = tray.image
  shell.updater.onEvent.fire({ kind: 'downloaded', version: '1.4.2' })
  status.setState('syncing')
  expect(labels().slice(1)).toEqual([
    slack.label,
    '-',
    'Restart to update to 1.4.2',
    '-',
    'Open zenqo',
    'Ask Qiro…',
    '-',
    'Syncing…',
    'Integrations…',
    'Settings…',
    '-',
    'About zenqo',
    'Check for updates…',
    'Send feedback…',
    '-',
    'Quit zenqo',
  ])
  expect(() => tray.press('Syncing…')).toThrow('disabled')
  // A rejected account outranks the issue, the sync and the waiting update, all of which are still
  // there.
  status.setAccountConnection('rejected')
  expect(labels()).toEqual(['Signed out of zenqo', '-', 'Sign in to zenqo…', '-', 'Quit zenqo'])
  expect(tray.image).not.toEqual(needsUser)
})

test('without a credential the user can only sign in, and a destroyed tray stays silent', () => {
  const { status, tray, labels, signedIn, destroy } = start()
  signedIn.mockReturnValue(false)
  // Changing the mock notifies nobody, so the menu must be opened for the tray to ask again.
  tray.openMenu()
  expect(labels()).toContain('Sign in to zenqo…')
  destroy()
  // With the credential back, a rebuild would bring the full menu. That the sign-in item stays
  // shows that the status change no longer reaches the tray.
  signedIn.mockReturnValue(true)
  status.setEverConnected()
  expect(labels()).toContain('Sign in to zenqo…')
  expect(tray.isDestroyed).toBe(true)
})
