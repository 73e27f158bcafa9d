import { afterAll, beforeAll } from 'vitest'
import { type ProductServer, type ProductServerOptions, startProductServer } from '../product-server.ts'

type HeaderValues = Record<string, string>

/** One server for the tests of a file. A `route` is written like `POST /api/things?x=1`; a `body` is sent as JSON. */
export function serveForTests(options: ProductServerOptions = {}) {
  let server: ProductServer
  beforeAll(async () => {
    server = await startProductServer(options)
  })
  afterAll(() => server.stop())

  const deviceId = crypto.randomUUID()
  let deviceToken: string | undefined

  function call(route: string, body?: unknown, headers: HeaderValues = {}) {
    const [method = '', path = ''] = route.split(' ')
    return fetch(server.origin + path, {
      method,
      headers: { ...(body !== undefined && { 'content-type': 'application/json' }), ...headers },
      ...(body !== undefined && { body: JSON.stringify(body) }),
    })
  }

  function userHeaders() {
    const { owner, sessions } = server.context
    return {
      authorization: `Bearer ${sessions.tokensOf('test-session').access_token}`,
      'x-zenqo-expected-user-id': owner.userId,
      'x-zenqo-expected-workspace-id': owner.workspaceId,
    }
  }

  return {
    get origin() {
      return server.origin
    },
    get context() {
      return server.context
    },
    deviceId,
    /** Without a credential, as for a control route. */
    call,
    userHeaders,
    asUser: (route: string, body?: unknown, headers?: HeaderValues) =>
      call(route, body, { ...userHeaders(), ...headers }),
    asDevice(route: string, body?: unknown, headers?: HeaderValues) {
      deviceToken ??= server.context.devices.mint(deviceId).deviceToken
      return call(route, body, { authorization: `DeviceToken ${deviceToken}`, ...headers })
    },
    query: async <Row>(sql: string, values: unknown[] = []) =>
      (await server.database.write(transaction => transaction.query<Row>(sql, values))).rows,
  }
}
