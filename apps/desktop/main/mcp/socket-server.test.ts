import { once } from 'node:events'
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { PassThrough, type Readable } from 'node:stream'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js'
import { WebStandardStreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/webStandardStreamableHttp.js'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { systemTime } from '@zenqo/contracts/time.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ServerTransport } from '../server/transport.ts'
import { startMcpLocalSocketServer } from './socket-server.ts'
import { DESKTOP_UNAVAILABLE_MESSAGE, runMcpStdioShim } from './stdio-shim.ts'

const request = (id: number) => `{"id":${id},"method":"ping"}\n`

/** Each line's error message, method or id, as it arrives. */
function collect(input: Readable) {
  const lines: unknown[] = []
  createInterface({ input }).on('line', line => {
    const { id, method, error } = JSON.parse(line)
    lines.push(error?.message ?? method ?? id)
  })
  return lines
}

function setUp() {
  const folder = mkdtempSync(join(tmpdir(), 'zenqo-mcp-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const files = { socketPath: join(folder, 'socket'), tokenPath: join(folder, 'token') }
  const time = createFakeTime()
  const send = vi.fn<ServerTransport['request']>(async ({ body = '' }) => ({
    status: 200,
    headers: {},
    text: () => JSON.stringify({ id: JSON.parse(body).id, result: {} }),
  }))
  const readCredential = vi.fn<() => { token: string } | null>(() => ({ token: 'device' }))
  return {
    folder,
    time,
    send,
    readCredential,
    handshake: () => `${JSON.stringify({ token: readFileSync(files.tokenPath, 'utf8').trim() })}\n`,
    async start() {
      const server = await startMcpLocalSocketServer({
        ...files,
        transport: { request: send },
        readCredential,
        time,
        log() {},
      })
      onTestFinished(server.close)
      return server
    },
    dial() {
      const socket = connect(files.socketPath)
      return { socket, lines: collect(socket), closed: once(socket, 'close') }
    },
    shim() {
      const [input, output, errorOutput] = [new PassThrough(), new PassThrough(), new PassThrough()]
      const done = runMcpStdioShim({ ...files, time: systemTime, input, output, errorOutput })
      return { input, errorOutput, done, lines: collect(output) }
    },
  }
}

test('socket and token are the user’s alone, and go when the server closes', async () => {
  const { start, folder } = setUp()
  const server = await start()
  expect([server.socketPath, server.tokenPath].map(path => statSync(path).mode & 0o777)).toEqual([0o600, 0o600])
  await server.close()
  expect(readdirSync(folder)).toEqual([])
})

test.each([`{"token":"${'x'.repeat(43)}"}\n`, '{"token":""}\n', '[]\n', ''])(
  'the handshake %j gets nothing relayed',
  async handshake => {
    const { start, dial, send } = setUp()
    await start()
    const { socket, lines, closed } = dial()
    socket.write(handshake + request(1))
    await closed
    expect([lines, send.mock.calls]).toEqual([[], []])
  },
)

test('a half-closed client gets its answers in order, and a refusal for what exceeds the queue', async () => {
  const { start, dial, handshake } = setUp()
  await start()
  const { socket, lines, closed } = dial()
  socket.end(handshake() + [1, 2, 3, 4, 5, 6, 7, 8, 9].map(request).join(''))
  await closed
  expect(lines).toEqual([expect.stringContaining('faster than'), 1, 2, 3, 4, 5, 6, 7, 8])
})

test('a request that is cancelled while it waits is never relayed', async () => {
  const { start, dial, handshake, send } = setUp()
  await start()
  const { socket, lines, closed } = dial()
  const cancel = '{"method":"notifications/cancelled","params":{"requestId":2}}\n'
  socket.end(handshake() + request(1) + request(2) + cancel + request(3))
  await closed
  expect(lines.filter(Boolean)).toEqual([1, 3])
  expect(send.mock.calls.map(([{ body }]) => body)).not.toContain(request(2).trim())
})

test('signed out or offline, requests get an error and notifications nothing', async () => {
  const { start, dial, handshake, readCredential, send } = setUp()
  await start()
  readCredential.mockReturnValueOnce(null).mockReturnValueOnce(null)
  send.mockRejectedValueOnce(new Error('offline'))
  const { socket, lines, closed } = dial()
  socket.end(`${handshake()}{"method":"note"}\n${request(1)}${request(2)}`)
  await closed
  expect(lines).toEqual(['Sign in to zenqo on this Mac.', 'Open zenqo and try again.'])
  expect(send).toHaveBeenCalledOnce()
})

test('a refused credential and other triggers share one notification, for authenticated clients only', async () => {
  const { start, dial, handshake, send, time } = setUp()
  const server = await start()
  send.mockResolvedValueOnce({
    status: 401,
    headers: { 'x-zenqo-device-credential-rejected': '1' },
    text: () => '{"id":1,"error":{}}',
  })
  const [stranger, client] = [dial(), dial()]
  client.socket.write(handshake() + request(1))
  await expect.poll(() => client.lines).toEqual([1])
  await time.advance(2000)
  server.notifyToolsChanged()
  await time.advance(1000)
  await expect.poll(() => client.lines).toEqual([1, 'notifications/tools/list_changed'])
  expect([stranger.lines, time.waiting]).toEqual([[], 0])
})

test('the shim answers piped input that ends before it has connected, and skips only a bad line', async () => {
  const { start, shim } = setUp()
  await start()
  const { input, done, lines, errorOutput } = shim()
  input.end(`${request(1)}${'x'.repeat(70_000)}\n${request(2)}`)
  await done
  expect(lines).toEqual([1, 2])
  expect(String(errorOutput.read())).toContain('dropped an input line')
})

test('the shim says when the application is away, and finds it again with its new token', async () => {
  const { start, shim } = setUp()
  const { input, done, lines } = shim()
  const ask = (answer: unknown) =>
    expect.poll(() => input.write(request(1)) && lines.at(-1), { timeout: 10_000 }).toBe(answer)
  for (let round = 0; round < 2; round++) {
    await ask(DESKTOP_UNAVAILABLE_MESSAGE)
    const server = await start()
    await ask(1)
    await server.close()
  }
  input.end()
  await done
})

test('the SDK’s server answers the SDK’s client, by event streams', async () => {
  const { start, dial, handshake, send } = setUp()
  await start()
  const server = new McpServer({ name: 'server', version: '1' })
  server.registerTool('greet', {}, () => ({ content: [{ type: 'text', text: 'Hello' }] }))
  const route = new WebStandardStreamableHTTPServerTransport({ sessionIdGenerator: () => 's' })
  await server.connect(route)
  send.mockImplementation(async ({ url, method, headers, body = '' }) => {
    const response = await route.handleRequest(new Request(url, { method, headers, body }))
    const text = await response.text()
    return { status: response.status, headers: Object.fromEntries(response.headers), text: () => text }
  })
  const { socket } = dial()
  socket.write(handshake())
  const client = new Client({ name: 'client', version: '1' })
  await client.connect(new StdioServerTransport(socket, socket))
  expect(await client.callTool({ name: 'greet' })).toMatchObject({ content: [{ text: 'Hello' }] })
})
