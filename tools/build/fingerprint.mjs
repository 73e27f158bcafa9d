import { createHash } from 'node:crypto'
import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'

const LEFT_OUT = /^(node_modules|dist|\.(?!env).*)$|\.test\.tsx?$/

/** Changes when a file under one of these paths is edited, added or removed, or when a build setting does. */
export function fingerprint(/** @type {string[]} */ paths) {
  const hash = createHash('sha256')
  for (const path of [...new Set(paths)].sort()) add(path)
  const settings = Object.entries(process.env).filter(([name]) => name.startsWith('VITE_ZENQO_'))
  hash.update(JSON.stringify(settings.sort()))
  return hash.digest('hex')

  function add(/** @type {string} */ path) {
    const stats = statSync(path)
    if (!stats.isDirectory()) return hash.update(`${path} ${stats.size} ${stats.mtimeMs}\n`)
    for (const name of readdirSync(path).sort()) if (!LEFT_OUT.test(name)) add(join(path, name))
  }
}
