/*
 * Tests requests that the host makes itself through a session, without a window. The cases set
 * routes on the local site, call `session.request` and compare status, headers and body. The body
 * is a stream, read whole with `text` or piece by piece, so a request can succeed while its body
 * still fails later.
 */
import assert from 'node:assert/strict'
import type { ServerResponse } from 'node:http'
import { text } from 'node:stream/consumers'
import type { SessionRequest } from '../../desktop-shell.ts'
import { type ContractCases } from '../contract-case.ts'

/**
 * The options come last, so a case can override the method or headers as well as add a body, a
 * signal or cookies.
 */
const get = (url: string, options: Partial<SessionRequest> = {}): SessionRequest => ({
  method: 'GET',
  url,
  headers: {},
  ...options,
})

export const requestCases: ContractCases = {
  async 'a request carries its body and headers, and gets the whole answer'({ shell, site }) {
    site.routes['/echo'] = async (request, response) => {
      // Headers are given as a flat list of names and values, which lets 'Vary' go out twice.
      response.writeHead(
        418,
        'Odd',
        [
          ['Vary', 'a'],
          ['Vary', 'b'],
          ['Set-Cookie', 'secret=1'],
        ].flat(),
      )
      response.end(`${request.method} ${request.headers['x-own']} ${await text(request)}`)
    }
    const { status, statusText, url, headers, body } = await shell
      .session('server')
      .request(
        get(`${site.origin}/echo`, { method: 'POST', headers: { 'X-Own': 'header' }, body: Buffer.from('bytes') }),
      )
    assert.deepEqual([status, statusText, url], [418, 'Odd', `${site.origin}/echo`])
    // Repeated headers are joined, 'a' and 'b' giving 'a, b', while 'set-cookie' is kept from the
    // caller.
    assert.deepEqual([headers['vary'], headers['set-cookie']], ['a, b', undefined])
    assert.equal(await text(body), 'POST header bytes')
  },

  async 'redirects are followed or handed back'({ shell, site }) {
    site.routes['/away'] = (_, response) => response.writeHead(302, { location: '/target' }).end()
    const session = shell.session('server')
    const followed = await session.request(get(`${site.origin}/away`))
    assert.deepEqual([followed.status, followed.url], [200, `${site.origin}/target`])
    const returned = await session.request(get(`${site.origin}/away`, { redirects: 'return' }))
    assert.deepEqual([returned.status, returned.headers['location']], [302, '/target'])
  },

  async 'a body arrives piece by piece, and ends with an abort or with its connection'({ shell, site }) {
    let answering: ServerResponse | null = null
    // Writes without ending, so the connection stays open and the case decides how it finishes.
    site.routes['/stream'] = (_, response) => void (answering = response).write('first')
    const stop = new AbortController()
    const read = async (options: Partial<SessionRequest>) => {
      const { body } = await shell.session('server').request(get(`${site.origin}/stream`, options))
      const pieces = body[Symbol.asyncIterator]()
      // The answer is still open here, so getting this piece shows that the body is not gathered
      // first.
      assert.equal(Buffer.from((await pieces.next()).value!).toString(), 'first')
      return pieces
    }
    const aborted = await read({ signal: stop.signal })
    // The reason given to `abort` must come out of the pending body as its error.
    stop.abort(new Error('enough'))
    await assert.rejects(aborted.next(), /enough/)

    // This second request replaces `answering`, so `destroy` cuts its connection and not the
    // aborted one.
    const broken = await read({})
    answering!.destroy()
    await assert.rejects(broken.next())
    await assert.rejects(shell.session('server').request(get('http://127.0.0.1:1/')))
  },

  async 'many requests run at once'({ shell, site }) {
    const waiting: ServerResponse[] = []
    site.routes['/wait'] = (_, response) => {
      waiting.push(response)
      // Nobody is answered until the twentieth request is in. A provider that let through only six
      // at a time would stay at six, and the case would not finish.
      if (waiting.length === 20) for (const response of waiting) response.end('all here')
    }
    const requests = Array.from({ length: 20 }, () => shell.session('server').request(get(`${site.origin}/wait`)))
    for (const { body } of await Promise.all(requests)) assert.equal(await text(body), 'all here')
  },
}
