import { spawnSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { build, createServer } from 'vite'
import { makeNewDatabase } from '../../packages/local-db/build/new-database.mjs'

const WEB = join(import.meta.dirname, '../../apps/web')
const { version } = JSON.parse(readFileSync(join(WEB, '../desktop/package.json'), 'utf8'))

/**
 * Leaves out what nobody here can mend: remarks on packages from outside, on the build's own time, and on the source
 * map that the style sheet lacks.
 * @type {NonNullable<import('vite').BuildOptions['rolldownOptions']>}
 */
const rolldownOptions = {
  // A window speaks the database's protocol, and leaves the rest of the engine to the worker.
  treeshake: { moduleSideEffects: [{ test: /@electric-sql\/pglite\//, sideEffects: false }] },
  onLog(level, log, report) {
    const isOurs = !/SOURCEMAP_BROKEN|PLUGIN_TIMINGS/.test(log.code ?? '') && !log.message.includes('node_modules')
    if (isOurs) report(level, log)
  },
}

/**
 * The first script gives the page its theme, so nothing is painted before it has run. It can't be said in `index.html`,
 * whose script element the build writes again.
 * @type {import('vite').Plugin}
 */
const paintAfterFirstScript = {
  name: 'paint-after-first-script',
  transformIndexHtml: html => html.replace('<script type="module"', '$& blocking="render"'),
}

/** Null outside a checkout. */
const readCommit = () => spawnSync('git', ['rev-parse', 'HEAD'], { cwd: WEB, encoding: 'utf8' }).stdout?.trim() || null

/** @returns {import('vite').InlineConfig} */
const commonConfig = () => ({
  root: WEB,
  configFile: false,
  logLevel: 'warn',
  plugins: [react(), tailwindcss(), paintAfterFirstScript],
  define: {
    'import.meta.env.VITE_ZENQO_VERSION': JSON.stringify(version),
    __ZENQO_SHELL_BUILD_ID__: JSON.stringify(readCommit()),
  },
})

/** Serves the page's sources with hot reload. */
export async function servePageSources(/** @type {number} */ port) {
  await makeNewDatabase()
  const server = await createServer({
    ...commonConfig(),
    clearScreen: false,
    // The page has the application's origin, so it can't derive the socket's address from its own.
    server: { host: '127.0.0.1', port, strictPort: true, hmr: { host: '127.0.0.1', clientPort: port } },
    // The database's engine finds its files beside itself.
    optimizeDeps: { exclude: ['@electric-sql/pglite', '@electric-sql/pglite-tools', 'released-engine'] },
    worker: { format: 'es' },
  })
  await server.listen()
  return { origin: `http://127.0.0.1:${port}`, stop: () => server.close() }
}

/** The page as files alone, since it runs without inline scripts: workers and assets too get files of their own. */
export async function buildPage(/** @type {string} */ folder) {
  await makeNewDatabase()
  await build({
    ...commonConfig(),
    worker: { format: 'es', rolldownOptions },
    build: {
      outDir: folder,
      emptyOutDir: true,
      target: 'esnext',
      assetsInlineLimit: 0,
      sourcemap: true,
      chunkSizeWarningLimit: 5000,
      rolldownOptions,
    },
  })
}
