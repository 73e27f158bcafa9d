/*
 * Owns the item in the menu bar and keeps its menu and image in step with the daemon. Changes of
 * the status, the updates or the attention, and the opening of the menu, all run the same rebuild.
 * It reads the current value of every source afresh, so it does not matter which of them fired or
 * in what order. Images are loaded once and shared by all rebuilds.
 */
import { join } from 'node:path'
import { AttentionProvider, type DesktopAttention } from '@zenqo/contracts/desktop/connections-attention.ts'
import type { Stop, Time } from '@zenqo/contracts/time.ts'
import type { DesktopShell, ShellImage } from '../../../platform/desktop-shell.ts'
import type { Updates } from '../../shell/updates/updater.ts'
import type { DaemonStatus } from '../status.ts'
import { createStatusDot } from './status-dot.ts'
import { buildTrayMenu, type TrayActions } from './tray-menu.ts'
import { buildTrayModel } from './tray-model.ts'

/** Keeps the item's place in the menu bar over restarts. */
const IDENTITY = '8e7d8157-d5b5-4a21-854b-2e08af745ab9'

/** The application's place in the menu bar. Its menu always says how things stand. */
export function createDaemonTray({
  shell: { process, images, trays },
  status,
  updates,
  actions,
  attention,
  signedIn,
  time,
}: {
  shell: Pick<DesktopShell, 'process' | 'images' | 'trays'>
  status: Pick<DaemonStatus, 'get' | 'subscribe'>
  updates: Pick<Updates, 'snapshot' | 'subscribe' | 'checkNow'>
  actions: Omit<TrayActions, 'onCheckForUpdates'>
  attention: { get(): DesktopAttention | null; subscribe(listener: () => void): Stop }
  /** Whether a device credential is stored. */
  signedIn: () => boolean
  time: Pick<Time, 'now'>
}): { destroy(): void } {
  // `providers/slack` becomes `providers/slack.png` in the resources directory. macOS recolours a
  // template image to suit the menu bar; the attention image is no template and keeps its own
  // colours.
  const image = (name: string, isTemplate = false) =>
    images.fromFile(join(process.resourcesDirectory, `${name}.png`), { isTemplate })
  const normal = image('trayTemplate', true)
  const needsUser = image('trayAttention')
  const icons = {
    dots: {
      green: createStatusDot(images, 'green'),
      orange: createStatusDot(images, 'orange'),
      blue: createStatusDot(images, 'blue'),
      grey: createStatusDot(images, 'grey'),
    },
    providers: Object.fromEntries(AttentionProvider.options.map(name => [name, image(`providers/${name}`)])) as Record<
      AttentionProvider,
      ShellImage
    >,
  }
  const tray = trays.create({ identity: IDENTITY, image: normal, tooltip: 'zenqo' })
  // The tray supplies this action itself, which is why callers hand over the others without it.
  const menuActions: TrayActions = { ...actions, onCheckForUpdates: () => updates.checkNow(true) }

  // Menu and image come from one model, so they cannot disagree. A signed-out model has no fixes
  // and therefore shows the normal image.
  const rebuild = () => {
    const model = buildTrayModel({
      snapshot: status.get(),
      update: updates.snapshot(),
      attention: attention.get(),
      signedIn: signedIn(),
      now: time.now(),
    })
    tray.setMenu(buildTrayMenu(model, menuActions, icons))
    tray.setImage(model.fixes.length > 0 ? needsUser : normal)
  }
  const stops = [
    status.subscribe(rebuild),
    updates.subscribe(rebuild),
    attention.subscribe(rebuild),
    // "5 min ago" grows old by itself.
    tray.onMenuOpens(rebuild),
  ]
  return {
    destroy() {
      // The subscriptions end first, so that no late event sets a menu on a destroyed tray.
      for (const stop of stops) stop()
      tray.destroy()
    },
  }
}
