import { z } from 'zod'
import desktop from '../package.json' with { type: 'json' }
import type { DesktopShell } from './desktop-shell.ts'

/** What a development start says of the Chromium that shows the windows, as JSON in `ZENQO_CHROMIUM`. */
const ChromiumSettings = z.strictObject({
  browser: z.string(),
  isHeadless: z.boolean(),
  isPackaged: z.boolean(),
  userDataDirectory: z.exactOptional(z.string()),
  remoteDebuggingPort: z.exactOptional(z.int()),
  origins: z.record(z.string(), z.string()),
})

/** The packaged application runs in Electron; a development start shows its windows in a Chromium. */
export async function openShell({
  busyHosts,
  ...directories
}: {
  bridgeDirectory: string
  resourcesDirectory: string
  /** Hosts to which dozens of requests are open at once. A development start has no limit for any. */
  busyHosts: readonly string[]
}): Promise<DesktopShell> {
  if (process.versions.electron) {
    const { createElectronShell } = await import('./electron/electron-shell.ts')
    return createElectronShell({ ...directories, busyHosts })
  }
  const settings = ChromiumSettings.parse(JSON.parse(process.env.ZENQO_CHROMIUM ?? 'null'))
  const [{ createChromiumShell }, { obeyStarter }] = await Promise.all([
    import('./chromium/chromium-shell.ts'),
    import('./chromium/system/remote-control.ts'),
  ])
  const { shell, control } = createChromiumShell({
    ...directories,
    ...settings,
    version: desktop.version,
    arguments: process.argv.slice(2),
  })
  obeyStarter(control)
  // It ends together with the process that started it.
  process.once('disconnect', () => shell.process.quit())
  return shell
}
