import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { z } from 'zod'
import type { Cookie } from '../../desktop-shell.ts'
import type { Target } from '../browser/connection.ts'
import { withCookies } from './cookie.ts'

export interface CookieStore {
  all(): Promise<Cookie[]>
  /** Adds cookies; one whose time is over removes an earlier one. */
  keep(cookies: Cookie[]): Promise<void>
  clear(): Promise<void>
}

const SavedCookies = z.array(
  z.object({
    name: z.string(),
    value: z.string(),
    domain: z.string(),
    path: z.string(),
    secure: z.boolean(),
    httpOnly: z.boolean(),
    expiresAt: z.number(),
  }),
)

/** Cookies of a session that has no browser. Those with an end last over restarts, in a file that only its owner reads. */
export function createOwnCookies(file: string | null): CookieStore {
  let cookies: Cookie[] = file ? readSaved(file) : []
  return {
    all: async () => cookies,
    async keep(added) {
      cookies = withCookies(cookies, added, Date.now())
      if (!file) return
      const lasting = cookies.filter(cookie => cookie.expiresAt !== undefined)
      mkdirSync(dirname(file), { recursive: true, mode: 0o700 })
      writeFileSync(`${file}.new`, JSON.stringify(lasting), { mode: 0o600 })
      renameSync(`${file}.new`, file)
    },
    async clear() {
      cookies = []
      if (file) rmSync(file, { force: true })
    },
  }
}

function readSaved(file: string): Cookie[] {
  try {
    return SavedCookies.parse(JSON.parse(readFileSync(file, 'utf8')))
  } catch {
    return []
  }
}

/** The cookies that a session's pages have. */
export function createBrowserCookies(browser: Target): CookieStore {
  return {
    async all() {
      const { cookies } = await browser.send('Storage.getCookies')
      return cookies.map(({ name, value, domain, path, secure, httpOnly, session, expires }) => ({
        name,
        value,
        domain,
        path,
        secure,
        httpOnly,
        ...(session ? {} : { expiresAt: expires }),
      }))
    },
    async keep(cookies) {
      if (cookies.length === 0) return
      await browser.send('Storage.setCookies', {
        cookies: cookies.map(({ expiresAt, ...cookie }) => ({
          ...cookie,
          ...(expiresAt === undefined ? {} : { expires: expiresAt }),
        })),
      })
    },
    clear: () => browser.send('Storage.clearCookies'),
  }
}
