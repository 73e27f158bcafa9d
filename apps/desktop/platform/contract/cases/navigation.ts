/*
 * Checks that the host hears of a navigation before it takes effect and can stop it. The cases
 * start a navigation from the page or from a server's redirect inside `holding`, which prevents it
 * and returns the event. They then compare the event, the address and `site.asked`, the list of
 * paths the test server was asked for, to show that nothing went out.
 */
import assert from 'node:assert/strict'
import { type ContractCases, holding, next } from '../contract-case.ts'

export const navigationCases: ContractCases = {
  async 'the host can hold back where a page wants to go'({ site, openWindow }) {
    const window = openWindow()
    const { content } = window
    let asked = 0
    content.onWillNavigate(() => void asked++)
    await window.load('app://zenqo/')
    // A load started by the host is not announced, only one that the page wants.
    assert.equal(asked, 0)

    // Covers another web origin, a blank page and another host under the application's own scheme.
    for (const url of [`${site.origin}/elsewhere`, 'about:blank', 'app://other/']) {
      const {
        url: wanted,
        isMainFrame,
        isRedirect,
      } = await holding(content.onWillNavigate, () => content.runScript(`location.href = '${url}'; 0`))
      assert.deepEqual({ wanted, isMainFrame, isRedirect }, { wanted: url, isMainFrame: true, isRedirect: false })
    }
    assert.equal(content.url, 'app://zenqo/')
    assert.deepEqual(site.asked, [])

    // `holding` has removed its preventing listener by now, so the same kind of navigation goes
    // through.
    const finished = next(content.onLoadFinished)
    await content.runScript(`location.href = '${site.origin}/allowed'; 0`)
    await finished
    assert.equal(content.url, `${site.origin}/allowed`)
  },

  async 'the host can hold back where a server sends a page'({ site, openWindow }) {
    const window = openWindow()
    site.routes['/away'] = (_, response) => response.writeHead(302, { location: '/target' }).end()
    // The held redirect makes the load fail. Without the `catch` that rejection would end
    // `holding` before it returns the event.
    const { url, isRedirect } = await holding(window.content.onWillNavigate, () =>
      window.load(`${site.origin}/away`).catch(() => {}),
    )
    assert.deepEqual({ url, isRedirect }, { url: `${site.origin}/target`, isRedirect: true })
    // '/target' is absent, so the redirect was stopped before its server was asked.
    assert.deepEqual(site.asked, ['/away'])
  },

  async 'a page without an origin can ask for an address of the application'({ openWindow }) {
    const window = openWindow({ page: { partition: 'inline', developerTools: false } })
    await window.load(`data:text/html,${encodeURIComponent('<a href="app://zenqo/_update/retry">Retry</a>')}`)
    const { url } = await holding(window.content.onWillNavigate, () =>
      window.content.runScript(`document.querySelector('a').click()`),
    )
    assert.equal(url, 'app://zenqo/_update/retry')
  },

  async 'a page opens no window, and no server is asked for it'({ shell, site, openWindow }) {
    const window = openWindow()
    await window.load('app://zenqo/')
    const wanted: string[] = []
    // `void` makes the handler return `undefined`, so it notes the address and asks for nothing.
    window.content.setNewWindowHandler(({ url }) => void wanted.push(url))
    assert.equal(await window.content.runScript(`open('${site.origin}/opened') === null`), true)
    await window.content.runScript(`
      const link = document.body.appendChild(document.createElement('a'))
      link.target = '_blank'
      link.href = '${site.origin}/linked'
      link.click()`)
    // A whole page load, so that a window would have had its time.
    await window.load(`${site.origin}/after`)
    assert.deepEqual(wanted, [`${site.origin}/opened`, `${site.origin}/linked`])
    // The browser may ask for an icon on its own, which says nothing about opened windows.
    assert.deepEqual(
      site.asked.filter(path => path !== '/favicon.ico'),
      ['/after'],
    )
    assert.equal(shell.windows.all().length, 1)
  },
}
