import { join } from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { build } from 'vite'
import { makeNewDatabase } from '../../packages/local-db/build/new-database.mjs'

const WEB = join(import.meta.dirname, '../../apps/web')

/** The page as files alone, since it runs without inline scripts: workers and assets too get files of their own. */
export async function buildPage(/** @type {string} */ folder) {
  await makeNewDatabase()
  await build({
    root: WEB,
    configFile: false,
    logLevel: 'warn',
    plugins: [react(), tailwindcss()],
    worker: { format: 'es' },
    build: {
      outDir: folder,
      emptyOutDir: true,
      target: 'esnext',
      assetsInlineLimit: 0,
      sourcemap: true,
      chunkSizeWarningLimit: 5000,
      rolldownOptions: {
        // The style sheet has no source map; nobody misses it.
        onLog: (level, log, report) => log.code !== 'SOURCEMAP_BROKEN' && report(level, log),
      },
    },
  })
}
