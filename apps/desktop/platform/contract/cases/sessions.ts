/*
 * Covers what a session decides for its pages: permissions, request hooks, cookies, cache and
 * storage. A host session and a window share state when they use the same partition name, so the
 * cases configure one and observe through the other. Page scripts and the local site's list of
 * asked paths show the effect. The storage case builds on its own earlier steps, so their order
 * matters.
 */
import assert from 'node:assert/strict'
import { text } from 'node:stream/consumers'
import { type ContractCases } from '../contract-case.ts'

export const sessionCases: ContractCases = {
  async 'pages ask the host for permission'({ openWindow }) {
    // The page writes to the clipboard below, and browsers refuse that to a document without
    // focus.
    const window = openWindow({ show: true })
    await window.load('app://zenqo/')
    window.focus()
    const asked: unknown[] = []
    window.content.session.setPermissionHandler(async ({ permission, isMainFrame, requestingUrl, mediaTypes }) => {
      asked.push([permission, isMainFrame, requestingUrl, mediaTypes])
      // Only the clipboard is granted, so the microphone request must end in `NotAllowedError`.
      return permission === 'clipboard-sanitized-write'
    })
    // Turns success and failure alike into text, so a refused request can be compared instead of
    // thrown.
    const outcome = async (work: string) =>
      String(await window.content.runScript(`${work}.then(() => 'done', error => error.name + error.message)`))
    assert.match(await outcome(`navigator.mediaDevices.getUserMedia({ audio: true })`), /^NotAllowedError/)
    assert.equal(await outcome(`navigator.clipboard.writeText('copied')`), 'done')
    assert.deepEqual(asked, [
      ['media', true, 'app://zenqo/', ['audio']],
      ['clipboard-sanitized-write', true, 'app://zenqo/', undefined],
    ])
  },

  async 'the host sees each request of its pages, and can change or stop it'({ shell, site, openWindow }) {
    const session = shell.session('persist:hooked')
    session.setUserAgent('Contract/1')
    session.setRequestHook(({ url, headers }) => {
      if (url.endsWith('/stopped')) return { kind: 'cancel' }
      // A rewrite carries the full set of headers, so the existing ones are spread in before the
      // new one is added.
      return url.endsWith('/echo') ? { kind: 'rewrite', headers: { ...headers, 'X-Added': 'yes' } } : { kind: 'pass' }
    })
    site.routes['/echo'] = ({ headers }, response) => response.end(`${headers['x-added']} ${headers['user-agent']}`)
    const window = openWindow({ page: { partition: 'persist:hooked', developerTools: false } })
    await window.load(`${site.origin}/`)
    assert.equal(await window.content.runScript(`fetch('/echo').then(answer => answer.text())`), 'yes Contract/1')
    await assert.rejects(window.content.runScript(`fetch('/stopped')`))
    // A cancelled request must stop before the network, not merely fail in the page.
    assert.equal(site.asked.includes('/stopped'), false)
  },

  async 'the host and its pages share cookies, until the storage is cleared with its cache'({
    shell,
    site,
    openWindow,
  }) {
    const session = shell.session('persist:cookies')
    site.routes['/set'] = (_, response) => response.setHeader('set-cookie', 'host=1; Max-Age=1000; HttpOnly').end()
    site.routes['/echo'] = ({ headers }, response) => response.end(headers.cookie ?? 'none')
    site.routes['/cached'] = (_, response) => response.setHeader('cache-control', 'max-age=1000').end()
    // Asks as the host, without a page. `withCookies` decides whether the stored cookies go along.
    const ask = async (path: string, withCookies = true) => {
      const request = { method: 'GET', url: site.origin + path, headers: {}, withCookies }
      return text((await session.request(request)).body)
    }
    await ask('/set')
    assert.equal(await ask('/echo'), 'host=1')
    assert.equal(await ask('/echo', false), 'none')

    const window = openWindow({ page: { partition: 'persist:cookies', developerTools: false } })
    await window.load(`${site.origin}/`)
    await window.content.runScript(`document.cookie = 'page=2'; localStorage.kept = 3`)
    // The page's cookie joins the one the host received, since both live in the same partition.
    assert.equal(await ask('/echo'), 'host=1; page=2')
    const [first] = await session.cookies(site.origin)
    assert.deepEqual([first?.name, first?.value, first?.httpOnly], ['host', '1', true])

    // Asks for a path that may be cached for 1000 seconds. Two reads with one visit to the server
    // show that the second came from the cache.
    const readCached = () => window.content.runScript(`fetch('/cached').then(answer => answer.ok)`)
    const timesAsked = () => site.asked.filter(path => path === '/cached').length
    await readCached()
    await readCached()
    assert.equal(timesAsked(), 1)

    const countDatabases = () => window.content.runScript('indexedDB.databases().then(({ length }) => length)')
    // Resolves only after the database is closed again, because an open connection can hold up its
    // deletion.
    await window.content.runScript(
      `new Promise(done => (indexedDB.open('x').onsuccess = ({ target }) => done(target.result.close())))`,
    )
    assert.equal(await countDatabases(), 1)
    await session.clearDatabases()
    assert.equal(await countDatabases(), 0)
    // Clearing databases must leave local storage alone. It holds strings, so 3 comes back as '3'.
    assert.equal(await window.content.runScript('localStorage.kept'), '3')
    await session.clearLocalStorage()
    assert.equal(await window.content.runScript('typeof localStorage.kept'), 'undefined')

    await session.flushCookies()
    await session.clearStorage()
    await readCached()
    // A second visit to the server shows that the cache went with the storage.
    assert.equal(timesAsked(), 2)
    assert.equal(await ask('/echo'), 'none')
    assert.equal(await window.content.runScript('typeof localStorage.kept'), 'undefined')
  },
}
