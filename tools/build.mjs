import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fingerprint } from './build/fingerprint.mjs'
import { publish } from './build/publish.mjs'

const ROOT = join(import.meta.dirname, '..')
/** What the application runs from: `main` (the host), `bridge` (one script each) and `renderer` (the page). */
export const BUILT = join(ROOT, 'apps/desktop/dist')

const FOR_ALL = ['package-lock.json', 'tools/build', 'tools/build.mjs', 'packages/contracts']

/**
 * Each part with the files and folders that it is made from.
 * @type {{ name: string, from: string[], make: (staging: string) => Promise<void> }[]}
 */
const PARTS = [
  {
    name: 'renderer',
    from: ['apps/web', 'apps/desktop/package.json', 'packages', ...FOR_ALL],
    make: async staging => (await import('./build/page.mjs')).buildPage(staging),
  },
  {
    name: 'main',
    from: ['apps/desktop/main', 'apps/desktop/platform', ...FOR_ALL],
    make: async staging => (await import('./build/scripts.mjs')).buildHost(staging),
  },
  {
    name: 'bridge',
    from: ['apps/desktop/bridge', 'apps/desktop/platform/electron/shell-messages.ts', ...FOR_ALL],
    make: async staging => (await import('./build/scripts.mjs')).buildBridges(staging),
  },
]

/** Builds the parts whose sources changed since they were last built. A part that fails doesn't stop the others. */
export async function build(names = PARTS.map(({ name }) => name)) {
  const results = await Promise.allSettled(PARTS.filter(({ name }) => names.includes(name)).map(buildPart))
  const failures = results.flatMap(result => (result.status === 'rejected' ? [result.reason] : []))
  if (failures.length > 0) throw failures[0]
}

async function buildPart(/** @type {(typeof PARTS)[number]} */ { name, from, make }) {
  const stamp = join(BUILT, '.stamps', name)
  const sources = fingerprint(from.map(path => join(ROOT, path)))
  if (readStamp(stamp) === sources) return
  const staging = join(BUILT, `.${name}-${process.pid}`)
  try {
    mkdirSync(staging, { recursive: true })
    await make(staging)
    publish(staging, join(BUILT, name))
  } finally {
    rmSync(staging, { recursive: true, force: true })
  }
  mkdirSync(dirname(stamp), { recursive: true })
  writeFileSync(stamp, sources)
}

function readStamp(/** @type {string} */ path) {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return null
  }
}

if (process.argv[1] === import.meta.filename) {
  await build().catch(error => {
    console.error(error instanceof Error ? error.message : error)
    process.exitCode = 1
  })
}
