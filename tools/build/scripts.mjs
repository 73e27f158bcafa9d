import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'esbuild'

const DESKTOP = join(import.meta.dirname, '../../apps/desktop')

/** The host, as modules for Node. What only one provider of the desktop shell needs is loaded with that provider. */
export async function buildHost(/** @type {string} */ folder) {
  await build({
    entryPoints: [join(DESKTOP, 'main/entry.ts')],
    outdir: folder,
    bundle: true,
    format: 'esm',
    splitting: true,
    platform: 'node',
    target: 'node20',
    external: ['electron', 'playwright-core'],
    // Packages in the older module format call this function for Node's own modules.
    banner: { js: "import { createRequire } from 'node:module'\nconst require = createRequire(import.meta.url)" },
    sourcemap: true,
    logLevel: 'warning',
  })
}

/** Each bridge script as one classic script that needs no other file. */
export async function buildBridges(/** @type {string} */ folder) {
  const files = readdirSync(join(DESKTOP, 'bridge')).filter(file => /^[^.]+\.ts$/.test(file))
  await build({
    entryPoints: files.map(file => join(DESKTOP, 'bridge', file)),
    outdir: folder,
    bundle: true,
    format: 'iife',
    platform: 'browser',
    target: 'es2023',
    logLevel: 'warning',
  })
}
