/*
 * Keeps trays as plain state in memory, so that what the host sets can be read back and a user's
 * click can be played. A created tray joins one list and stays there, since destroying it only
 * raises a flag. The setters overwrite the tray's own fields, and a press goes through the
 * menu-opening event before it looks for an item.
 */
import type { MenuItem, ShellImage, ShellTray, ShellTrays } from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'
import type { Simulated } from './simulated.ts'

export interface SimulatedTrays extends ShellTrays {
  /** Every tray, destroyed ones too, oldest first. */
  created: SimulatedTray[]
}
export interface SimulatedTray extends Simulated<ShellTray> {
  identity: string
  image: ShellImage
  tooltip: string
  menu: MenuItem[]
  isDestroyed: boolean
  /** The user opens the menu and clicks the item with this label. */
  press(label: string): void
}

export function createSimulatedTrays(): SimulatedTrays {
  const created: SimulatedTray[] = []
  return {
    created,
    create(options) {
      const tray = createTray(options)
      created.push(tray)
      return tray
    },
  }
}

function createTray(options: Parameters<ShellTrays['create']>[0]): SimulatedTray {
  const tray: SimulatedTray = {
    ...options,
    menu: [],
    isDestroyed: false,
    setImage: image => void (tray.image = image),
    setTooltip: tooltip => void (tray.tooltip = tooltip),
    setMenu: items => void (tray.menu = items),
    openMenu: () => void tray.onMenuOpens.fire(),
    destroy: () => void (tray.isDestroyed = true),
    press(label) {
      // Opening comes first because a listener of `onMenuOpens` may set the menu just then; the
      // lookup reads `tray.menu` as that listener left it.
      tray.openMenu()
      const item = tray.menu.find(item => item.kind === 'action' && item.label === label)
      if (item?.kind !== 'action') throw new Error(`The menu has no item "${label}"`)
      // Only an explicit false disables an item; one without `enabled` can be clicked.
      if (item.enabled === false) throw new Error(`The item "${label}" is disabled`)
      item.onClick?.()
    },
    onClick: createShellEvent(),
    onMenuOpens: createShellEvent(),
  }
  return tray
}
