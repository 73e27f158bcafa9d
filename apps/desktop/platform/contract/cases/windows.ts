/*
 * Follows windows through showing, closing and crashing. The cases compare the host's view, such
 * as `isVisible` and `isDestroyed`, with what the page reports through `runScript`. Events are
 * awaited with `next`, called before the action that raises them.
 */
import assert from 'node:assert/strict'
import { type ContractCases, next } from '../contract-case.ts'

export const windowCases: ContractCases = {
  async 'a hidden window loads, paints and can be pictured'({ openWindow }) {
    const window = openWindow()
    const ready = next(window.onReadyToShow)
    await window.load('app://zenqo/')
    await ready
    assert.equal(window.isVisible, false)
    // The page counts as visible although its window was never shown, which lets it paint
    // beforehand.
    assert.equal(await window.content.runScript('document.visibilityState'), 'visible')
    const png = await window.content.capturePng()
    // A PNG file has these letters in its second to fourth bytes.
    assert.deepEqual([...png.subarray(1, 4)], [...Buffer.from('PNG')])
  },

  async 'the page knows whether its window is shown'({ openWindow }) {
    const window = openWindow()
    await window.load('app://zenqo/')
    // Looks again every 20 ms inside the page, because the page may learn of the change after the
    // host does.
    const becomes = (state: string) =>
      window.content.runScript(`new Promise(resolve => {
        const look = () => document.visibilityState === '${state}' ? resolve() : setTimeout(look, 20)
        look()
      })`)
    const shown = next(window.onShow)
    window.show()
    await shown
    assert.equal(window.isVisible, true)
    await becomes('visible')
    window.hide()
    await becomes('hidden')
    assert.equal(window.isVisible, false)
    assert.ok((await window.content.capturePng()).length > 0)
  },

  async 'the host can keep a window that was asked to close'({ shell, openWindow }) {
    const window = openWindow()
    // Keeps the function that removes the listener, so the second `close` is not held back.
    const release = window.onClose(event => event.preventDefault())
    window.close()
    assert.equal(window.isDestroyed, false)
    release()
    const closed = next(window.onClosed)
    window.close()
    await closed
    assert.equal(window.isDestroyed && window.content.isDestroyed, true)
    assert.equal(shell.windows.all().includes(window), false)
    // Sending to a destroyed window must throw, not be dropped silently.
    assert.throws(() => window.content.send('tick'))
  },

  async 'a crash is reported, and the window can load again'({ openWindow }) {
    const window = openWindow()
    await window.load('app://zenqo/')
    const gone = next(window.content.onProcessGone)
    // Not awaited, since the page dies while loading. The `catch` keeps a rejection from counting
    // as unhandled.
    window.load('chrome://crash').catch(() => {})
    assert.equal((await gone).reason, 'crashed')
    await window.load('app://zenqo/')
    assert.equal(await window.content.runScript('typeof host'), 'object')
  },
}
