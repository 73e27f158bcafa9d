import assert from 'node:assert/strict'
import type { MessageSender } from '../../desktop-shell.ts'
import { type ContractCases, next } from '../contract-case.ts'

export const messageCases: ContractCases = {
  async 'the bridge is there before the page, and out of its reach'({ openWindow }) {
    const window = openWindow()
    await window.load('app://zenqo/')
    // `early` was set by the inline script of the served page, so 'object' shows that `host`
    // existed before the page's own code ran. `shellMessages` is what the bridge script uses, and
    // it must not leak into the page.
    assert.deepEqual(await window.content.runScript(`[early, typeof shellMessages, Object.isFrozen(host)]`), [
      'object',
      'undefined',
      true,
    ])
  },

  async 'a page asks, and gets data, bytes and errors back'({ shell, openWindow }) {
    const window = openWindow()
    await window.load('app://zenqo/asks?x')
    let sender: MessageSender | null = null
    const stop = shell.messages.handle('ask', (from, ...values) => {
      sender = from
      if (values[0] === 'fail') throw new Error('not today')
      // A `Date` and a key holding `undefined` would both be changed by JSON, so this answer tells
      // a structured copy from a text one.
      return { values, at: new Date(5), none: undefined }
    })
    assert.deepEqual(
      await window.content.runScript(`host.invoke('ask', 'a', new Uint8Array([1, 200]), { b: [null] }).then(
        ({ values: [text, bytes, data], at, ...rest }) =>
          [text, bytes instanceof Uint8Array, ...bytes, JSON.stringify(data), at.getTime(), 'none' in rest])`),
      ['a', true, 1, 200, '{"b":[null]}', 5, true],
    )
    assert.equal(sender!.frameUrl, 'app://zenqo/asks?x')
    assert.equal(sender!.content, window.content)
    await assert.rejects(window.content.runScript(`host.invoke('ask', 'fail')`), /not today/)
    stop()
    // With the handler taken away, asking must reject rather than wait for an answer that cannot
    // come.
    await assert.rejects(window.content.runScript(`host.invoke('ask')`))
  },

  async 'both sides tell each other things that want no answer'({ shell, openWindow }) {
    const window = openWindow()
    await window.load('app://zenqo/')
    const told = new Promise<unknown[]>(resolve => shell.messages.on('told', (_, ...values) => resolve(values)))
    await window.content.runScript(`host.send('told', 1, 'two')`)
    assert.deepEqual(await told, [1, 'two'])

    // The closing `0` is the value of the script. Without it the value would be the promise in
    // `window.done`, which `runScript` waits for, and 'last' is only sent after this line returns.
    await window.content.runScript(`
      window.heard = []
      host.on('tick', value => heard.push(['first', value]))
      window.stop = host.on('tick', value => heard.push(['second', value]))
      window.done = new Promise(resolve => host.on('last', resolve)); 0`)
    window.content.send('tick', 1)
    window.content.send('last', 'one')
    assert.equal(await window.content.runScript('done'), 'one')
    // Stops just the second listener, so the tick with 2 reaches 'first' alone. A new promise is
    // needed because the earlier `done` has already settled.
    await window.content.runScript(`stop(); window.done = new Promise(resolve => host.on('last', resolve)); 0`)
    window.content.send('tick', 2)
    window.content.send('last')
    await window.content.runScript('done')
    assert.deepEqual(await window.content.runScript('heard'), [
      ['first', 1],
      ['second', 1],
      ['first', 2],
    ])
  },

  async 'a call made while the page reloads still arrives, with its sender'({ shell, openWindow }) {
    const window = openWindow()
    await window.load('app://zenqo/leaves')
    // `resolve` itself is the handler, so the promise settles with the first argument, the sender.
    const sender = new Promise<MessageSender>(resolve => shell.messages.handle('leaving', resolve))
    // The call leaves while the document is going away, so only its arrival can be checked, not
    // its answer.
    await window.content.runScript(`addEventListener('pagehide', () => host.invoke('leaving'))`)
    window.content.reloadIgnoringCache()
    assert.equal((await sender).frameUrl, 'app://zenqo/leaves')
  },

  async 'long messages arrive whole, and before what was sent after them'({ shell, openWindow }) {
    const window = openWindow()
    await window.load('app://zenqo/')
    const long = new Uint8Array(1_000_000).fill(7)
    const told: unknown[] = []
    const done = new Promise<void>(resolve =>
      shell.messages.on('length', (_, value) => {
        told.push(value instanceof Uint8Array ? value.length : value)
        if (value === 'last') resolve()
      }),
    )
    // The page echoes what the host sends. Its own 2,000,000 bytes and 'first' go out before the
    // host sends anything, hence the order 2,000,000, 'first', 1,000,000, 'last'.
    await window.content.runScript(`
      host.on('length', value => host.send('length', value))
      host.send('length', new Uint8Array(2_000_000))
      host.send('length', 'first'); 0`)
    window.content.send('length', long)
    window.content.send('length', 'last')
    await done
    assert.deepEqual(told, [2_000_000, 'first', 1_000_000, 'last'])
  },

  async 'a bridge script that fails or is missing is reported'({ openWindow }) {
    for (const bridge of ['failing', 'missing']) {
      const window = openWindow({ page: { partition: 'persist:contract', developerTools: false, bridge } })
      const failed = next(window.content.onBridgeFailed)
      // The load itself must still succeed although the bridge did not.
      await window.load('app://zenqo/')
      assert.match((await failed).script, new RegExp(`${bridge}\\.js$`))
    }
  },
}
