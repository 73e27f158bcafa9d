/*
 * Loads the app page in a hidden window, waits until it has painted, reloads it without the cache
 * and waits again. Two arrays, filled by listeners for the whole run, collect failed assets and
 * console lines; the first decides the verdict after both paints, and both go into the error when
 * a paint never comes. The window is destroyed on success and on failure.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { sleep, type Time } from '@zenqo/contracts/time.ts'
import type { DesktopShell, WebContent } from '../../../platform/desktop-shell.ts'
import { APP_ORIGIN } from '../constants.ts'
import { handleAppScheme } from '../pages/app-scheme.ts'
import type { CreateGuardedWindow } from '../window/guarded-windows.ts'

const PARTITION = 'persist:zenqo-reload-smoke'
const DEEP_ROUTE = '/dashboard/settings/integrations'
const LOAD_LIMIT_MS = 15_000
const PAINT_LIMIT_MS = 15_000
const PAINT_PAUSE_MS = 100
/** A page that shows no more than this has not painted. */
const SHORTEST_TEXT = 20

/**
 * Yields an empty text while the loading indicator is there, so its own words can't pass for a
 * painted page.
 */
const READ_TEXT = `document.querySelector('[role="status"][aria-label="Loading"]')
  ? ''
  : document.getElementById('root')?.innerText ?? ''`
/**
 * A frame callback runs before its frame is drawn; the second one therefore comes after the first
 * frame.
 */
const TWO_FRAMES = 'new Promise(done => requestAnimationFrame(() => requestAnimationFrame(() => done())))'

/**
 * Proves that the app page paints without a host and without a network, and again after a hard reload of a route deep
 * inside it. Leaves a picture of it in `directory`.
 */
export async function provePackagedRendererReload({
  shell,
  time,
  createGuardedWindow,
  pageFiles,
  directory,
}: {
  shell: DesktopShell
  time: Time
  createGuardedWindow: CreateGuardedWindow
  pageFiles: string
  directory: string
}): Promise<void> {
  const session = shell.session(PARTITION)
  // Only web addresses are cancelled. The app's own scheme has to pass, since the page's files
  // come through it.
  session.setRequestHook(({ url }) => (/^https?:/.test(url) ? { kind: 'cancel' } : { kind: 'pass' }))
  handleAppScheme(session, { directory: pageFiles, devlog: () => {} })

  const failures: string[] = []
  const messages: string[] = []
  // Attached before the load, or assets that fail early would go unnoticed.
  session.onRequestCompleted(({ url, status }) => {
    if (url.startsWith(`${APP_ORIGIN}/`) && status >= 400) failures.push(url)
  })
  // The window is never shown, and browsers hold back animation frames in hidden pages;
  // `runsWhileHidden` matters because TWO_FRAMES waits for them.
  const window = createGuardedWindow('app-shell', {
    width: 1280,
    height: 832,
    show: false,
    page: { partition: PARTITION, developerTools: false, runsWhileHidden: true },
  })
  const { content } = window
  content.onConsoleLine(({ message }) => messages.push(message))
  const painted = () => waitUntilPainted(content, time, { failures, messages })

  try {
    await window.load(APP_ORIGIN + DEEP_ROUTE)
    await painted()

    // The page may have moved to another route by itself. This puts it back without a navigation,
    // so that the reload starts from the deep route.
    const route = await content.runScript(`history.replaceState(null, '', '${DEEP_ROUTE}'); location.pathname`)
    if (route !== DEEP_ROUTE) throw new Error('force reload requires the deep route')
    await reload(content, time)
    await painted()

    if (failures.length > 0) throw new Error(`packaged assets failed: ${failures.join(', ')}`)
    await writeFile(join(directory, 'force-reload.png'), await content.capturePng())
  } finally {
    window.destroy()
  }
}

function reload(content: WebContent, time: Time): Promise<void> {
  return new Promise((resolve, reject) => {
    const limit = time.after(LOAD_LIMIT_MS, () => {
      stopListening()
      reject(new Error('force reload timed out'))
    })
    // Listens before the reload is asked for, so its end can't be missed. Whichever comes first,
    // the end or the limit, switches the other off.
    const stopListening = content.onLoadFinished(() => {
      limit.cancel()
      stopListening()
      resolve()
    })
    content.reloadIgnoringCache()
  })
}

async function waitUntilPainted(
  content: WebContent,
  time: Time,
  seen: { failures: string[]; messages: string[] },
): Promise<void> {
  // Measured on the monotonic clock, which a change of the system's time does not move.
  const endsAt = time.monotonic() + PAINT_LIMIT_MS
  while (time.monotonic() < endsAt) {
    const text = await content.runScript(READ_TEXT)
    if (typeof text === 'string' && text.trim().length > SHORTEST_TEXT) {
      await content.runScript(TWO_FRAMES)
      return
    }
    await sleep(time, PAINT_PAUSE_MS)
  }
  // Reads the whole body, not just the root element, so the error also shows text that the wait
  // ignored.
  const body = await content.runScript('document.body.innerText')
  throw new Error(`packaged renderer did not paint: ${JSON.stringify({ body, ...seen })}`)
}
