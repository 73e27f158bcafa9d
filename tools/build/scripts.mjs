import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { build } from 'esbuild'

const DESKTOP = join(import.meta.dirname, '../../apps/desktop')
const SHELL_MESSAGES = join(DESKTOP, 'platform/electron/shell-messages.ts')

/**
 * The WhatsApp client's `libsignal` prints session records, private keys included, past every logger.
 * @type {import('esbuild').Plugin}
 */
const silenceLibsignal = {
  name: 'silence-libsignal',
  setup({ onLoad }) {
    const silentConsole = 'const console = new Proxy({}, { get: () => () => {} });'
    onLoad({ filter: /[\\/]libsignal[\\/]src[\\/].*\.js$/ }, ({ path }) => ({
      contents: silentConsole + readFileSync(path, 'utf8'),
    }))
  },
}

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
    // `sharp` is an optional image library of the WhatsApp client, which only sending media needs.
    external: ['electron', 'playwright-core', 'sharp'],
    plugins: [silenceLibsignal],
    // Packages in the older module format call this function for Node's own modules.
    banner: { js: "import { createRequire } from 'node:module'\nconst require = createRequire(import.meta.url)" },
    sourcemap: true,
    logLevel: 'warning',
  })
}

/** Each bridge script as one classic script that needs no other file, and what Electron runs before each of them. */
export async function buildBridges(/** @type {string} */ folder) {
  const files = readdirSync(join(DESKTOP, 'bridge')).filter(file => /^[^.]+\.ts$/.test(file))
  const scripts = [...files.map(file => join(DESKTOP, 'bridge', file)), SHELL_MESSAGES]
  await build({
    entryPoints: scripts.map(script => ({ in: script, out: basename(script, '.ts') })),
    outdir: folder,
    bundle: true,
    external: ['electron'],
    format: 'iife',
    platform: 'browser',
    target: 'es2023',
    logLevel: 'warning',
  })
}
