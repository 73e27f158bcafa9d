import { readFile } from 'node:fs/promises'
import { extname, join, normalize, sep } from 'node:path'
import { decodeLeniently } from '@zenqo/contracts/mail/content-id.ts'
import type { SchemeResponse, ShellSession, ShellWindows } from '../../../platform/desktop-shell.ts'
import type { Devlog } from '../development-log.ts'
import { contentSecurityPolicy } from './content-security-policy.ts'

export const APP_SCHEME = 'app'

/**
 * Files there are named after their contents, so they may be cached for good. The browser keeps compiled code only for
 * such files, and compiling the database again is the larger part of a start.
 */
const ASSETS = '/assets/'
const NEVER_CHANGES = { 'Cache-Control': 'max-age=31536000, immutable' }

const MIME: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.map': 'application/json; charset=utf-8',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
}

/** Only before the shell is ready. */
export function registerAppSchemePrivileges(windows: Pick<ShellWindows, 'declareScheme'>): void {
  windows.declareScheme(APP_SCHEME, {
    standard: true,
    secure: true,
    supportsFetch: true,
    corsEnabled: true,
    streams: true,
  })
}

/** Serves the page files in `directory` to this session alone. A path without an extension is a route of the page. */
export function handleAppScheme(session: ShellSession, { directory, devlog }: { directory: string; devlog: Devlog }) {
  const root = normalize(directory)

  session.handleScheme(APP_SCHEME, async address => {
    // A malformed escape names no file; as a route it gets the page, which says that nothing is there.
    const path = decodeLeniently(new URL(address).pathname)
    const asked = path === '' || path === '/' ? '/index.html' : path
    const file = join(root, asked)
    if (file !== root && !file.startsWith(root + sep)) return refusal(403, 'Forbidden')

    const isRoute = extname(asked) === ''
    const found = (await readPageFile(file)) ?? (isRoute ? await readPageFile(join(root, 'index.html')) : null)
    if (!found) {
      devlog(`app://${asked} → 404${isRoute ? ' (spa fallback missing)' : ''}`)
      return refusal(404, 'Not found')
    }
    devlog(`app://${asked} → 200 (${found.type}, ${found.bytes.length}b)`)
    return {
      status: 200,
      headers: {
        'Content-Type': found.type,
        'Content-Security-Policy': contentSecurityPolicy(),
        'X-Content-Type-Options': 'nosniff',
        ...(!isRoute && asked.startsWith(ASSETS) && NEVER_CHANGES),
      },
      body: found.bytes,
    }
  })
}

async function readPageFile(path: string) {
  const bytes = await readFile(path).catch(() => null)
  return bytes && { bytes, type: MIME[extname(path).toLowerCase()] ?? 'application/octet-stream' }
}

function refusal(status: number, body: string): SchemeResponse {
  return { status, headers: { 'Content-Type': 'text/plain' }, body }
}
