/*
 * Builds a tray whose setters write to its own fields, for a test to read, and whose `press`
 * stands for the user. A press announces the opening, finds the item by its label, and runs its
 * click handler.
 */
import type { MenuItem, ShellImage, ShellTray } from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'
import type { Faked } from './faked.ts'

export interface FakeTray extends Faked<ShellTray> {
  identity: string
  image: ShellImage
  tooltip: string
  menu: MenuItem[]
  isDestroyed: boolean
  /** The user opens the menu and clicks the item with this label. */
  press(label: string): void
}

export function createFakeTray(options: { identity: string; image: ShellImage; tooltip: string }): FakeTray {
  const tray: FakeTray = {
    ...options,
    menu: [],
    isDestroyed: false,
    setImage: image => void (tray.image = image),
    setTooltip: tooltip => void (tray.tooltip = tooltip),
    setMenu: items => void (tray.menu = items),
    openMenu: () => void tray.onMenuOpens.fire(),
    destroy: () => void (tray.isDestroyed = true),
    press(label) {
      // Fired directly, so replacing `openMenu` doesn't affect a press. Listeners may still set
      // the menu before the lookup.
      tray.onMenuOpens.fire()
      const item = tray.menu.find(item => item.kind === 'action' && item.label === label)
      // Covers a missing label, and narrows the type so that `enabled` and `onClick` can be read.
      if (item?.kind !== 'action') throw new Error(`The menu has no item "${label}"`)
      if (item.enabled === false) throw new Error(`The item "${label}" is disabled`)
      item.onClick?.()
    },
    onClick: createShellEvent(),
    onMenuOpens: createShellEvent(),
  }
  return tray
}
