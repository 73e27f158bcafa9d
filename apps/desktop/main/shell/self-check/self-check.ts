/*
 * Reads from the environment whether to run the smoke test, and runs it. The WhatsApp runtime is
 * loaded first, then the page's reload is proved if asked for. The last line is printed only when
 * everything before it succeeded, so output that ends earlier tells which proof failed.
 */
import { isAbsolute } from 'node:path'
import type { Time } from '@zenqo/contracts/time.ts'
import type { DesktopShell } from '../../../platform/desktop-shell.ts'
import { loadWhatsAppRuntime } from '../../whatsapp/client/load-runtime.ts'
import { guardWebContents } from '../window/guarded-windows.ts'
import { provePackagedRendererReload } from './reload-check.ts'

/** The smoke test that the environment asks a packaged build to run. */
export type SelfCheck = { kind: 'off' } | { kind: 'invalid' } | { kind: 'on'; userData: string; reloads: boolean }

export function readSelfCheck(environment: NodeJS.ProcessEnv, { isPackaged }: { isPackaged: boolean }): SelfCheck {
  // Only "1" switches the check on; "true" leaves it off.
  if (environment.ZENQO_PACKAGED_MAIN_SMOKE !== '1') return { kind: 'off' }
  const userData = environment.ZENQO_PACKAGED_MAIN_SMOKE_USER_DATA ?? ''
  // A missing directory became an empty string above, which is not absolute, so it ends here as
  // "invalid" and not as "off".
  if (!isPackaged || !isAbsolute(userData)) return { kind: 'invalid' }
  return { kind: 'on', userData, reloads: environment.ZENQO_PACKAGED_RELOAD_SMOKE === '1' }
}

/** Prints a line for each proof, and throws at the first that fails. */
export async function runSelfCheck({
  shell,
  time,
  pageFiles,
  userData,
  reloads,
}: {
  shell: DesktopShell
  time: Time
  pageFiles: string
  userData: string
  reloads: boolean
}): Promise<void> {
  // Loading is part of the proof: an error while loading rejects the whole check.
  const { socketFactory } = await loadWhatsAppRuntime(time)
  if (typeof socketFactory !== 'function') throw new Error('whatsapp runtime missing')
  console.log('ZENQO_PACKAGED_WHATSAPP_RUNTIME_READY')
  if (reloads) {
    const createGuardedWindow = guardWebContents({ shell, time })
    await provePackagedRendererReload({ shell, time, createGuardedWindow, pageFiles, directory: userData })
    console.log('ZENQO_PACKAGED_FORCE_RELOAD_READY')
  }
  console.log('ZENQO_PACKAGED_MAIN_READY')
}
