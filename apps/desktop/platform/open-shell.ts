import desktop from '../package.json' with { type: 'json' }
import type { DesktopShell } from './desktop-shell.ts'
import { DevelopmentSettings } from './development-settings.ts'

interface ShellOptions {
  bridgeDirectory: string
  resourcesDirectory: string
  /** Hosts to which dozens of requests are open at once. The Chromium provider has no limit for any. */
  busyHosts: readonly string[]
}

/** Electron where the host runs in it; otherwise, in tests and off macOS, a Chromium shows the windows. */
export const openShell = (options: ShellOptions): Promise<DesktopShell> =>
  process.versions.electron ? openElectron(options) : openChromium(options)

async function openElectron(options: ShellOptions) {
  const { createElectronShell } = await import('./electron/electron-shell.ts')
  const shell = createElectronShell(options)
  if (shell.process.isPackaged) return shell
  const { adaptForDevelopment } = await import('./electron/electron-development.ts')
  await adaptForDevelopment(shell, readSettings(), () => process.connected && process.send?.('started'))
  return quitWithParent(shell)
}

async function openChromium({ bridgeDirectory, resourcesDirectory }: ShellOptions) {
  const [{ createChromiumShell }, { obeyStarter }] = await Promise.all([
    import('./chromium/chromium-shell.ts'),
    import('./chromium/system/remote-control.ts'),
  ])
  const { shell, control } = createChromiumShell({
    bridgeDirectory,
    resourcesDirectory,
    ...readSettings(),
    version: desktop.version,
    arguments: process.argv.slice(2),
  })
  obeyStarter(control)
  return quitWithParent(shell)
}

const readSettings = () => DevelopmentSettings.parse(JSON.parse(process.env.ZENQO_SHELL ?? 'null'))

function quitWithParent(shell: DesktopShell) {
  process.once('disconnect', () => shell.process.quit())
  return shell
}
