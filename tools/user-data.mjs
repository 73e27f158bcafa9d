import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'

/** Marks a folder that held nothing before the application used it, so that all of it may be deleted. */
const MARKER = '.zenqo-user-data'
const DEFAULT_DIRECTORY = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'zenqo')
/** Electron's default: its keychain and profile don't fit Chromium's. */
const ELECTRON_DIRECTORY = join(homedir(), 'Library/Application Support/zenqo-development')

/**
 * Empties the user data for `--fresh`, and returns the flag by which the stand-in server keeps its database there.
 * @param {string | undefined} given
 * @param {boolean | undefined} isFresh
 */
export function prepareUserData(given, isFresh) {
  const directory = given ? resolve(given) : DEFAULT_DIRECTORY
  const standIn = join(directory, 'stand-in')
  if (existsSync(directory) && !statSync(directory).isDirectory()) throw new Error(`${directory} is no folder`)
  const isEmpty = !existsSync(directory) || readdirSync(directory).length === 0
  if (isFresh && !isEmpty) {
    if (given && !existsSync(join(directory, MARKER))) {
      throw new Error(`--fresh won’t empty ${directory}, since it may hold other files. Delete it yourself.`)
    }
    if (isInUse(given)) throw new Error('Zenqo is running with this data. Quit it before --fresh.')
    rmSync(directory, { recursive: true })
    if (!given) rmSync(ELECTRON_DIRECTORY, { recursive: true, force: true })
  }
  if (isEmpty || isFresh) {
    if (!existsSync(directory)) createDirectory(directory)
    writeFileSync(join(directory, MARKER), '')
  }
  return `--data-dir=${standIn}`
}

/** Node's own `recursive` never returns below a folder that refuses new entries with ENOENT, such as /proc. */
function createDirectory(/** @type {string} */ path) {
  const parent = resolve(path, '..')
  if (!existsSync(parent)) createDirectory(parent)
  mkdirSync(path, { mode: 0o700 })
}

/** Whether another start runs on this user data, going by its stand-in server's lock. */
export function isInUse(/** @type {string | undefined} */ given) {
  const lock = join(given ?? DEFAULT_DIRECTORY, 'stand-in/lock')
  try {
    return process.kill(Number(readFileSync(lock, 'utf8')), 0)
  } catch {
    // There is no lock, or its process is gone.
    return false
  }
}

/** The user data of the application that was last started without `--user-data-dir`. */
export function findUserData(/** @type {string} */ platform) {
  const startedAt = (/** @type {string} */ directory) =>
    statSync(join(directory, 'mcp-local.token'), { throwIfNoEntry: false })?.mtimeMs ?? 0
  const isInElectron = platform === 'darwin' && startedAt(ELECTRON_DIRECTORY) >= startedAt(DEFAULT_DIRECTORY)
  return isInElectron ? ELECTRON_DIRECTORY : DEFAULT_DIRECTORY
}
