import type { Page } from 'playwright-core'
import { startStandIn } from '../tools/application.mjs'
import { connectToServer, serveEnginePage } from '../tools/engine-page.mjs'
import { openApplication } from '../tools/open-application.mjs'
import { withServedPage } from './served-page.ts'

/** Filling the database with much data takes minutes. */
const TIMEOUT_MS = 900_000

export interface FilledPage {
  page: Page
  /** Runs a statement on the server; returns its rows. */
  write(sql: string, params: unknown[]): Promise<Record<string, unknown>[]>
}

/** A page with the database alone, which a stand-in server of its own fills. `flags`: how much data that has. */
export async function withFilledPage<T>(flags: string[], use: (filled: FilledPage) => Promise<T>): Promise<T> {
  const server = await startStandIn(...flags)
  try {
    return await withServedPage(serveEnginePage, async openTab => {
      const page = await openTab()
      await connectToServer(page, server.origin)
      return use({ page, write: writeTo(server.origin) })
    })
  } finally {
    await server.stop()
  }
}

/** The same with the application itself, where nobody has signed in yet. */
export async function withApplication<T>(flags: string[], use: (filled: FilledPage) => Promise<T>): Promise<T> {
  const server = await startStandIn(...flags)
  try {
    const { page, stop } = await openApplication({ server: server.origin })
    page.setDefaultTimeout(TIMEOUT_MS)
    return await use({ page, write: writeTo(server.origin) }).finally(stop)
  } finally {
    await server.stop()
  }
}

const writeTo =
  (origin: string): FilledPage['write'] =>
  (sql, params) =>
    post(origin, '/stand-in/write', { sql, params })

async function post(origin: string, path: string, body: unknown) {
  const headers = { 'content-type': 'application/json' }
  const response = await fetch(origin + path, { method: 'POST', headers, body: JSON.stringify(body) })
  return response.json()
}
