/*
 * Exercises the in-memory shell through its public parts: messages from a page, a quit that a
 * window blocks, streamed and aborted answers, and the folder for user data. Each test makes its
 * own shell, so no state passes between them.
 */
import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'
import { createFakeShell } from './fake-shell.ts'

test('a page asks the host, and a window can refuse to close', async () => {
  const shell = createFakeShell({ process: { isPackaged: true } })
  shell.messages.handle('app:info', (sender, suffix) => `${sender.frameUrl} ${String(suffix)}`)
  const window = shell.windows.create({
    width: 800,
    height: 600,
    show: false,
    page: { partition: 'persist:renderer', developerTools: false },
  })
  await window.load('app://zenqo/index.html')
  const { content } = shell.windows.created[0]!
  expect(await content.invoke('app:info', 7)).toBe('app://zenqo/index.html 7')
  await expect(content.invoke('other')).rejects.toThrow('No handler for channel "other"')

  // Subscribing returns the function that ends the subscription. While the listener is there the
  // window survives the quit and `ended` stays null; after `letGo` the same call closes the window
  // and ends with code 0.
  const letGo = window.onClose(event => event.preventDefault())
  shell.process.quit()
  expect(shell.process.ended).toBeNull()
  letGo()
  shell.process.quit()
  expect(shell.process.ended).toEqual({ code: 0, relaunches: false })
})

test('a request streams its body, and an abort ends it', async () => {
  const session = createFakeShell().session('persist:renderer')
  session.answer = () => ({ body: ['one', 'two'] })
  const whole = await session.request({ method: 'GET', url: 'https://zenqo.example/', headers: {} })
  expect(await text(whole.body)).toBe('onetwo')

  const stop = new AbortController()
  session.answer = () => ({ body: endless() })
  // The request itself resolves, as its answer is ready at once; the abort hits the first read of
  // the body.
  const { body } = await session.request({ method: 'GET', url: '/', headers: {}, signal: stop.signal })
  stop.abort(new Error('enough'))
  await expect(body[Symbol.asyncIterator]().next()).rejects.toThrow('enough')
})

test('the user-data directory exists as soon as it is read', () => {
  expect(existsSync(createFakeShell().process.userDataDirectory)).toBe(true)
})

async function* endless() {
  // This promise never settles, so only the abort can end a read.
  await new Promise(() => {})
  yield ''
}

async function text(body: AsyncIterable<Uint8Array>) {
  const pieces = []
  for await (const piece of body) pieces.push(piece)
  return Buffer.concat(pieces).toString()
}
