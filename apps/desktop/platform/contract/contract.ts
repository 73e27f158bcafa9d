/*
 * Gathers the cases into one table and supplies what is needed to run them on any shell.
 * `writeBridges` puts the scripts on disk, `prepareShell` must run before the shell is ready, and
 * `runCase` then runs a case by its name. For each run it opens a fresh site, installs `serve` for
 * the application's pages and cleans up afterwards.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { DesktopShell, SchemeResponse } from '../desktop-shell.ts'
import { messageCases } from './cases/messages.ts'
import { navigationCases } from './cases/navigation.ts'
import { pageCases } from './cases/pages.ts'
import { requestCases } from './cases/requests.ts'
import { sessionCases } from './cases/sessions.ts'
import { systemCases } from './cases/system.ts'
import { windowCases } from './cases/windows.ts'
import type { ContractCases } from './contract-case.ts'
import { openSite } from './site.ts'

/** What every provider of the desktop shell must do. */
export const contractCases: ContractCases = {
  ...windowCases,
  ...pageCases,
  ...messageCases,
  ...navigationCases,
  ...sessionCases,
  ...requestCases,
  ...systemCases,
}

/**
 * Windows name a bridge without its ending, so 'contract' means 'contract.js'. There is
 * deliberately no 'missing.js', as a case relies on its absence.
 */
const BRIDGES = {
  'contract.js': `shellMessages.expose('host', {
    invoke: shellMessages.invoke,
    send: shellMessages.send,
    on: shellMessages.on,
  })`,
  'failing.js': `throw new Error('This bridge fails')`,
}

/** Writes the bridge scripts that the cases use. */
export function writeBridges(directory: string): string {
  mkdirSync(directory, { recursive: true })
  for (const [name, source] of Object.entries(BRIDGES)) writeFileSync(join(directory, name), source)
  return directory
}

/** Before the shell is ready. */
export function prepareShell(shell: DesktopShell): void {
  // `standard` gives the scheme real hosts and origins, and `secure` makes its pages secure
  // contexts, which a case checks.
  const privileges = { standard: true, secure: true, supportsFetch: true, corsEnabled: true, streams: true }
  shell.windows.declareScheme('app', privileges)
}

/** Runs one case, and closes the windows that it opened. */
export async function runCase(shell: DesktopShell, name: string): Promise<void> {
  // A new site for each case keeps the routes and asked paths of one out of the next.
  const site = await openSite()
  const page = { partition: 'persist:contract', bridge: 'contract', developerTools: false }
  shell.session(page.partition).handleScheme('app', serve)
  try {
    await contractCases[name]!({
      shell,
      site,
      // Options are spread last and not merged deeply, so a case that passes `page` must give all
      // of it.
      openWindow: options => shell.windows.create({ width: 800, height: 600, show: false, page, ...options }),
    })
  } finally {
    // Runs after a failure too. A window left open would upset a later case that counts them.
    for (const window of shell.windows.all()) window.destroy()
    site.close()
  }
}

async function serve(url: string): Promise<SchemeResponse> {
  const { pathname } = new URL(url)
  // A dot in the path stands for a file, so '/missing.js' gets a 404 while '/a/b' gets a page.
  if (pathname.includes('.')) return { status: 404, headers: { 'Content-Type': 'text/plain' }, body: 'Not found' }
  // The policy has to allow inline scripts, because the page records `early` in one.
  const headers = {
    'Content-Type': 'text/html; charset=utf-8',
    'Content-Security-Policy': `default-src 'self' app://zenqo; script-src app://zenqo 'unsafe-inline'`,
  }
  return {
    status: 200,
    headers,
    body: `<title>${pathname}</title><script>window.early = typeof host</script><p>A page of the application.`,
  }
}
