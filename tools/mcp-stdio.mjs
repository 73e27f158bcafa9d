// `zenqo --mcp-stdio` for the application that `npm start` runs. Standard output carries MCP frames, and nothing else.
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { parseArgs } from 'node:util'
import { BUILT } from './build.mjs'
import { findUserData } from './user-data.mjs'

const { values: flags } = parseArgs({ options: { 'user-data-dir': { type: 'string' } } })
const entry = join(BUILT, 'main/entry.js')
if (!existsSync(entry)) {
  console.error('[zenqo-mcp] Zenqo is not built yet. Run "npm start" first.')
  process.exit(1)
}

// This mode opens no window. The shell only runs its browser with `--version`, which Node answers too.
process.env.ZENQO_SHELL = JSON.stringify({
  browser: process.execPath,
  isHeadless: true,
  isPackaged: false,
  origins: {},
  userDataDirectory: resolve(flags['user-data-dir'] ?? findUserData(process.platform)),
})
process.argv.push('--mcp-stdio')
await import(pathToFileURL(entry).href)
