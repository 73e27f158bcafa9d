import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']
const USUAL_PLACES = [
  '/usr/bin',
  '/usr/local/bin',
  '/snap/bin',
  '/Applications/Chromium.app/Contents/MacOS',
  '/Applications/Google Chrome.app/Contents/MacOS',
]

/** The path of a Chromium: the setting ZENQO_BROWSER, else one on PATH or in the usual places, else null. */
export function findBrowser(environment = process.env) {
  if (environment.ZENQO_BROWSER) return environment.ZENQO_BROWSER
  const folders = [...(environment.PATH ?? '').split(delimiter), ...USUAL_PLACES]
  const names = [...NAMES, 'Chromium', 'Google Chrome']
  return folders.flatMap(folder => names.map(name => join(folder, name))).find(path => existsSync(path)) ?? null
}
