import type { Page } from 'playwright-core'
import { onTestFinished } from 'vitest'

/**
 * Another window of the application. The host has a bridge for its main window alone, which passes this one's calls on.
 * A callback can't be passed on, so whatever the host streams fails here, such as the history of a conversation.
 * It closes at the latest when the test is over: the main window behind it draws slowly, and loses the pointer.
 */
export async function openSecondWindow(main: Page, path: string): Promise<Page> {
  await main.addInitScript(passCallsOn)
  await main.evaluate(passCallsOn)
  const second = await main.context().newPage()
  onTestFinished(() => second.close())
  await second.addInitScript(borrowBridge, await main.evaluate(() => Object.keys(zenqoDesktop!)))
  await second.goto(new URL(path, main.url()).href)
  return second
}

function passCallsOn() {
  const channel = new BroadcastChannel('bridge')
  channel.addEventListener('message', async ({ data: { id, name, values } }) => {
    channel.postMessage({ id, answer: await Reflect.get(zenqoDesktop!, name)(...values) })
  })
}

function borrowBridge(names: string[]) {
  const channel = new BroadcastChannel('bridge')
  const waiting = new Map<string, (answer: unknown) => void>()
  channel.addEventListener('message', ({ data: { id, answer } }) => waiting.get(id)?.(answer))
  const call = (name: string, values: unknown[]) =>
    new Promise(resolve => {
      const id = crypto.randomUUID()
      waiting.set(id, resolve)
      channel.postMessage({ id, name, values })
    })
  // The host's pushes go to the main window, which alone clears the storage.
  const method = (name: string) =>
    /^(on|clear)/.test(name) ? () => () => {} : (...values: unknown[]) => call(name, values)
  Reflect.set(globalThis, 'zenqoDesktop', Object.fromEntries(names.map(name => [name, method(name)])))
}
