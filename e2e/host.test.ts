import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'
import { openApplication } from '../tools/open-application.mjs'
import { createFolder } from './folder.ts'

const TWO_STARTS = { timeout: 180_000 }

const userId = '7d1f0d6e-0000-4000-8000-000000000001'
const deviceId = '7d1f0d6e-0000-4000-8000-000000000002'
const workspaceId = '7d1f0d6e-0000-4000-8000-000000000003'
const exportId = '7d1f0d6e-0000-4000-8000-000000000004'
const credential = { deviceToken: 'token', userId, deviceId, apiBaseUrl: 'https://zenqo.example', expiresAt: 2e9 }

async function open(options: Parameters<typeof openApplication>[0]) {
  const application = await openApplication(options)
  onTestFinished(async () => void (await application.stop()))
  await application.page.waitForFunction(() => zenqoDesktop)
  return application
}

/** A product server that answers with the test's own handler. */
async function serve(answer: (request: IncomingMessage, response: ServerResponse) => void) {
  const server = createServer(answer).listen(0, '127.0.0.1')
  onTestFinished(() => void server.close().closeAllConnections())
  await once(server, 'listening')
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}

test('the credential survives a restart, and calls come back whole or piece by piece', TWO_STARTS, async () => {
  let chat!: ServerResponse
  const server = await serve((request, response) => {
    if (request.url === '/api/chat') {
      chat = response.writeHead(200, { 'content-type': 'text/event-stream' })
      chat.flushHeaders()
    } else if (request.url === '/api/echo') {
      request.pipe(response.writeHead(201, { 'x-conversation-id': request.headers.authorization }))
    } else {
      // What the page asks by itself.
      response.writeHead(404).end()
    }
  })
  const userDataDirectory = createFolder()
  const first = await open({ userDataDirectory, server })
  expect(await first.page.evaluate(bundle => zenqoDesktop!.provisionDeviceToken(bundle), credential)).toEqual({
    ok: true,
  })
  expect(await first.stop()).toBe(0)

  const { page } = await open({ userDataDirectory, server })
  expect(await page.evaluate(() => zenqoDesktop!.getDeviceCredentialState())).toEqual({
    kind: 'present',
    userId,
    deviceId,
  })

  const whole = await page.evaluate(async () => {
    const headers = { authorization: 'Bearer x' }
    const body = new Uint8Array([0, 128, 255])
    const response = await zenqoDesktop!.apiRequest({ method: 'POST', path: '/api/echo', headers, body })
    return { ...response, body: [...response.body] }
  })
  expect(whole).toMatchObject({ status: 201, headers: { 'x-conversation-id': 'Bearer x' }, body: [0, 128, 255] })

  const heard: string[] = []
  await page.exposeFunction('record', (text: string) => heard.push(text))
  const head = await page.evaluate(() =>
    zenqoDesktop!.apiStreamStart('chat', { method: 'POST', path: '/api/chat' }, event => {
      const { record } = window as unknown as { record(text: string): void }
      record(event.type === 'chunk' ? new TextDecoder().decode(event.chunk) : event.type)
    }),
  )
  expect(head).toMatchObject({ kind: 'stream', status: 200 })
  chat.write('data: 1\n\n')
  await expect.poll(() => heard).toEqual(['data: 1\n\n'])
  await page.reload()
  await expect.poll(() => chat.destroyed).toBe(true)
})

test(
  'an export lands where the user says, and a release found from the menu bar runs after the next quit',
  TWO_STARTS,
  async () => {
    const manifest = {
      kind: 'manifest',
      format: 'zenqo.account-export',
      version: 1,
      exportId,
      userId,
      requestWorkspaceId: workspaceId,
      createdAt: '2026-01-05T09:00:00Z',
      scope: 'owned-data-in-current-memberships',
      account: { email: null, provider: null },
      collections: [],
      excluded: [],
    }
    const footer = { kind: 'complete', exportId, totalRecords: 0, counts: {} }
    const lines = [manifest, footer].map(line => `${JSON.stringify(line)}\n`).join('')
    const server = await serve((_, response) => {
      response.writeHead(200, { 'content-type': 'application/x-ndjson' }).end(lines)
    })
    const userDataDirectory = createFolder()
    const { page, system, ended } = await open({ userDataDirectory, server, isPackaged: true })

    const file = join(createFolder(), 'mine.jsonl')
    await system.chooseFile(file)
    const request = { requestId: exportId, userId, workspaceId, bearer: 'x' }
    const result = await page.evaluate(request => zenqoDesktop!.startAccountExport(request), request)
    expect(result).toEqual({ kind: 'saved', filename: 'mine.jsonl', totalRecords: 0 })
    expect(readFileSync(file, 'utf8')).toBe(lines)

    const labels = async () => (await system.readMenu()).map(({ label }) => label)
    expect(await labels()).toContain('Sign in to zenqo…')
    await page.evaluate(bundle => zenqoDesktop!.provisionDeviceToken(bundle), credential)

    await system.offerRelease('9.9.0')
    await system.press('Check for updates…')
    await expect.poll(labels).toContain('Restart to update to 9.9.0')
    await system.press('Quit zenqo')
    expect(await ended).toBe(0)
    const next = await open({ userDataDirectory, server, isPackaged: true })
    expect(await next.page.evaluate(() => zenqoDesktop!.getAppInfo())).toMatchObject({ appVersion: '9.9.0' })
  },
)

test('a body reaches the server with its true length, whatever the page claims', async () => {
  const seen: string[] = []
  const server = await serve(async (request, response) => {
    const body = await text(request)
    if (request.url?.match(/probe|inner/)) seen.push(`${request.method} ${request.url} ${body.length}`)
    response.end()
  })
  const { page } = await open({ server })
  const body = 'GET /inner HTTP/1.1\r\nHost: zenqo.example\r\n\r\n'
  for (const method of ['POST', 'DELETE']) {
    const headers = { 'Content-Length': '0', Connection: 'keep-alive' }
    await page.evaluate(request => zenqoDesktop!.apiRequest(request), { method, path: '/api/probe', headers, body })
  }
  expect(seen).toEqual([`POST /api/probe ${body.length}`, `DELETE /api/probe ${body.length}`])
})

test('going back stops at the first screen', async () => {
  const { page } = await open({ server: await serve((_request, response) => response.writeHead(404).end()) })
  await expect.poll(() => page.evaluate(() => history.length), { timeout: 30_000 }).toBe(1)
})
