import { request } from 'node:http'
import { expect, test } from 'vitest'
import { createAddresses } from '../addresses.ts'
import { createLargePayloads, LARGE_PAYLOAD_PATH } from './large-payloads.ts'
import { serveScheme } from './scheme-server.ts'

test.each([
  [{ host: 'zenqo.localhost', origin: 'http://zenqo.localhost' }, 200],
  [{ host: 'zenqo.localhost', origin: 'https://evil.example' }, 403],
  [{ host: 'evil.localhost:4000', origin: 'http://evil.localhost:4000' }, 403],
  [{ host: '127.0.0.1' }, 403],
])('a post with %o gets %i', async (headers, status) => {
  const { port } = await serveScheme(createAddresses(), createLargePayloads(), () => null)
  const options = { host: '127.0.0.1', port, method: 'POST', path: `${LARGE_PAYLOAD_PATH}1`, headers, agent: false }
  expect(await new Promise(resolve => request(options, ({ statusCode }) => resolve(statusCode)).end('x'))).toBe(status)
})
