/*
 * Follows a page from loading to reloading, as the host sees it. Loads are started with
 * `window.load` or a reload, and the events they cause are caught with `next`, which hears only
 * what comes after it is called. That is why the listeners precede the action that sets them off.
 */
import assert from 'node:assert/strict'
import { type ContractCases, next } from '../contract-case.ts'

export const pageCases: ContractCases = {
  async 'the application serves its own pages, securely and under its own origin'({ openWindow }) {
    const window = openWindow()
    const { content } = window
    const finished = next(content.onLoadFinished)
    // Passes over the answers with other statuses, such as that of the page itself, and waits for
    // the fetch further down.
    const missing = next(content.session.onRequestCompleted, ({ status }) => status === 404)
    await window.load('app://zenqo/a/b?c=1#d')
    await finished
    assert.equal(content.url, 'app://zenqo/a/b?c=1#d')
    // The served title is the path alone, so '?c=1#d' is missing from it while `content.url` keeps
    // both.
    assert.deepEqual(await content.runScript('[isSecureContext, document.title]'), [true, '/a/b'])
    assert.equal(await content.runScript(`fetch(location.origin + '/missing.js').then(answer => answer.status)`), 404)
    assert.equal((await missing).url, 'app://zenqo/missing.js')
  },

  async 'a load that fails says why'({ openWindow }) {
    const window = openWindow()
    const failed = next(window.content.onLoadFailed)
    // The same failure must show twice, as a rejected load and as an event with the address and an
    // `ERR_` description.
    await assert.rejects(window.load('http://127.0.0.1:1/'), /ERR_/)
    const { url, isMainFrame, description } = await failed
    assert.deepEqual({ url, isMainFrame }, { url: 'http://127.0.0.1:1/', isMainFrame: true })
    assert.match(description, /^ERR_/)
  },

  async 'scripts of the host answer or raise, and the console is heard'({ openWindow }) {
    const window = openWindow()
    await window.load('app://zenqo/')
    // Other console lines may come first, so only one that starts with the expected word counts.
    const line = next(window.content.onConsoleLine, ({ message }) => message.startsWith('careful'))
    await window.content.runScript(`console.warn('careful', 5)`)
    assert.deepEqual([(await line).level, (await line).message], ['warning', 'careful 5'])
    await assert.rejects(window.content.runScript(`Promise.reject(new Error('not today'))`), /not today/)
  },

  async 'a reload drops what the page had in memory'({ openWindow }) {
    const window = openWindow()
    await window.load('app://zenqo/')
    await window.content.runScript('window.left = 1')
    // The reload gives nothing to wait for, so its end is taken from the event.
    const finished = next(window.content.onLoadFinished)
    window.content.reloadIgnoringCache()
    await finished
    assert.equal(await window.content.runScript('typeof left'), 'undefined')
  },
}
