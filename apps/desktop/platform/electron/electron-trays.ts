import { app, Menu, type MenuItemConstructorOptions, type NativeImage, nativeImage, Tray } from 'electron'
import type { MenuItem, ShellImage, ShellImages, ShellTrays } from '../desktop-shell.ts'
import { createShellEvent } from '../shell-event.ts'

const natives = new WeakMap<ShellImage, NativeImage>()
const nativeOf = (image: ShellImage) => natives.get(image) ?? nativeImage.createEmpty()

function wrap(native: NativeImage): ShellImage {
  const image = { ...native.getSize(), isEmpty: native.isEmpty() }
  natives.set(image, native)
  return image
}

export const electronImages: ShellImages = {
  fromFile(path, options) {
    const image = nativeImage.createFromPath(path)
    image.setTemplateImage(options?.isTemplate ?? false)
    return wrap(image)
  },
  fromPixels({ width, height, at1x, at2x }) {
    const image = nativeImage.createEmpty()
    image.addRepresentation({ scaleFactor: 1, width, height, buffer: Buffer.from(at1x) })
    image.addRepresentation({ scaleFactor: 2, width: width * 2, height: height * 2, buffer: Buffer.from(at2x) })
    return wrap(image)
  },
}

export const electronTrays: ShellTrays = {
  create({ identity, image, tooltip }) {
    const tray = new Tray(nativeOf(image), identity)
    tray.setToolTip(tooltip)
    const onClick = createShellEvent<void>()
    const onMenuOpens = createShellEvent<void>()
    let menu = Menu.buildFromTemplate([])
    // The menu is not the tray's own, so that it can still change just before it shows.
    const openMenu = () => {
      onMenuOpens.fire()
      tray.popUpContextMenu(menu)
    }
    tray.on('click', () => {
      onClick.fire()
      openMenu()
    })
    tray.on('right-click', openMenu)
    return {
      setImage: image => tray.setImage(nativeOf(image)),
      setTooltip: tooltip => tray.setToolTip(tooltip),
      setMenu: items => void (menu = Menu.buildFromTemplate(items.flatMap(toTemplate))),
      openMenu,
      destroy: () => tray.destroy(),
      onClick,
      onMenuOpens,
    }
  },
}

function toTemplate(item: MenuItem): MenuItemConstructorOptions[] {
  if (item.kind === 'separator') return [{ type: 'separator' }]
  if (item.kind === 'about') return [{ label: item.label, click: showAboutPanel }]
  const { label, secondLine, icon, enabled = true, shortcut, onClick } = item
  const hasOwnLine = secondLine !== undefined && !showsSublabels()
  return [
    {
      label,
      enabled,
      ...(secondLine !== undefined && !hasOwnLine && { sublabel: secondLine }),
      ...(icon && { icon: nativeOf(icon) }),
      ...(shortcut !== undefined && { accelerator: shortcut }),
      ...(onClick && { click: () => onClick() }),
    },
    ...(hasOwnLine ? [{ label: secondLine, enabled: false }] : []),
  ]
}

/** An item with the role "about" opens the panel behind the windows of other programs. */
function showAboutPanel() {
  app.focus({ steal: true })
  app.showAboutPanel()
}

/** macOS has them since 14.4. */
function showsSublabels() {
  const [major = 0, minor = 0] = process.getSystemVersion().split('.').map(Number)
  return major > 14 || (major === 14 && minor >= 4)
}
