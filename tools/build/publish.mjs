import { mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'

const KEPT_MS = 24 * 60 * 60 * 1000

/**
 * Moves a new build to where it is used, file by file and the entry page last. What only the earlier build had stays
 * for a day, so that an application that is open can still load the rest of its own.
 */
export function publish(/** @type {string} */ staging, /** @type {string} */ target) {
  const files = filesUnder(staging)
  for (const file of files.sort((a, b) => Number(a === 'index.html') - Number(b === 'index.html'))) {
    mkdirSync(dirname(join(target, file)), { recursive: true })
    renameSync(join(staging, file), join(target, file))
  }
  for (const file of filesUnder(target)) {
    const isOld = !files.includes(file) && Date.now() - statSync(join(target, file)).mtimeMs > KEPT_MS
    if (isOld) rmSync(join(target, file))
  }
}

function filesUnder(/** @type {string} */ folder) {
  return readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(file =>
    statSync(join(folder, file)).isFile(),
  )
}
