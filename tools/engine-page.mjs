import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { extname, join, normalize } from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { chromium } from 'playwright-core'
import { build } from 'vite'
import { makeNewDatabase } from '../packages/local-db/build/new-database.mjs'
import { findBrowser } from './find-browser.mjs'

const ENGINE_PAGE = join(import.meta.dirname, '../packages/local-db/src/engine/testing/page')
const SEARCH_PAGE = join(import.meta.dirname, '../apps/web/app/dashboard/palette/testing/page')
const CHANGES_PAGE = join(import.meta.dirname, '../packages/hooks/src/testing/page')
/** As the application's own pages have it: WebAssembly may be compiled, and inline scripts and `eval` are blocked. */
const POLICY = "default-src 'self'; script-src 'self' 'wasm-unsafe-eval'; connect-src 'self' data: blob:"
const TYPES = { '.html': 'text/html', '.css': 'text/css', '.js': 'text/javascript', '.wasm': 'application/wasm' }

/** Serves the page that has the database alone. */
export const serveEnginePage = () => servePage(ENGINE_PAGE)

/**
 * Lets the database's page reach a stand-in server. As in the application, its requests go through another process: a
 * browser opens few connections to one server.
 */
export async function connectToServer(
  /** @type {import('playwright-core').Page} */ page,
  /** @type {string} */ origin,
) {
  const signIn = await fetch(`${origin}/auth/v1/token`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ refresh_token: 'refresh-engine-page' }),
  })
  const authorization = `Bearer ${(await signIn.json()).access_token}`
  await page.exposeFunction('requestServer', async (/** @type {string} */ path, /** @type {object} */ headers) => {
    const response = await fetch(origin + path, { headers: { ...headers, authorization } })
    return { status: response.status, headers: Object.fromEntries(response.headers), body: await response.text() }
  })
}

/** Serves the page that has the search alone, over a database that it fills. */
export const serveSearchPage = () => servePage(SEARCH_PAGE, [react(), tailwindcss()])

/** Serves the page that has the hooks by which screens make changes, and lists that show them. */
export const serveChangesPage = () => servePage(CHANGES_PAGE, [react()])

/** Builds a page as the application's own is built, and serves it. */
async function servePage(/** @type {string} */ root, /** @type {import('vite').PluginOption[]} */ plugins = []) {
  const folder = mkdtempSync(join(tmpdir(), 'zenqo-page-'))
  await makeNewDatabase()
  await build({
    root,
    configFile: false,
    plugins,
    logLevel: 'error',
    worker: { format: 'es' },
    build: { outDir: folder, emptyOutDir: true, target: 'esnext', assetsInlineLimit: 0, chunkSizeWarningLimit: 5000 },
  })
  const server = createServer(({ url = '/' }, response) => {
    const path = normalize(new URL(url, 'http://page').pathname)
    try {
      const file = readFileSync(join(folder, path === '/' ? 'index.html' : path))
      const type = TYPES[/** @type {keyof typeof TYPES} */ (extname(path) || '.html')] ?? 'application/octet-stream'
      response
        .writeHead(200, {
          'content-type': type,
          'content-security-policy': POLICY,
          'cache-control': 'max-age=3600',
        })
        .end(file)
    } catch {
      response.writeHead(404).end()
    }
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const address = server.address()
  return {
    url: `http://localhost:${typeof address === 'object' && address?.port}/`,
    stop() {
      server.close()
      server.closeAllConnections()
      rmSync(folder, { recursive: true })
    },
  }
}

/** A browser that keeps its storage in `profile`, and that can be killed whole. */
export async function startBrowser(/** @type {string} */ profile, /** @type {string[]} */ ...flags) {
  const child = spawn(
    findBrowser() ?? 'chromium',
    [
      '--headless',
      '--no-sandbox',
      '--no-first-run',
      '--disable-gpu',
      '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup',
      '--remote-debugging-port=0',
      `--user-data-dir=${profile}`,
      ...flags,
      'about:blank',
    ],
    // A group of its own, so that one signal reaches all its processes.
    { detached: true, stdio: ['ignore', 'ignore', 'pipe'] },
  )
  const address = await new Promise((/** @type {(address: string) => void} */ resolve, reject) => {
    let output = ''
    child.stderr.on('data', data => {
      output += data
      const [, address] = /DevTools listening on (\S+)/.exec(output) ?? []
      if (address) resolve(address)
    })
    child.once('exit', () => reject(new Error(`The browser ended: ${output}`)))
  })
  const browser = await chromium.connectOverCDP(address)
  const [context] = browser.contexts()
  if (!context) throw new Error('The browser has no window')
  const ended = once(child, 'exit')
  return {
    context,
    async kill() {
      if (child.pid) process.kill(-child.pid, 'SIGKILL')
      await ended
    },
    async close() {
      await (await browser.newBrowserCDPSession()).send('Browser.close').catch(() => {})
      await ended
    },
  }
}
