import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../tools/application.mjs'
import { createFolder } from './folder.ts'
import { openForTest, signIn } from './open.ts'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

/** The browser stores localStorage a second after a write. */
const STORAGE_FLUSH_MS = 2500
const poll = <Value>(read: () => Value) => expect.poll(read, { timeout: TIMEOUT_MS, interval: 250 })

test('a kill between the read and its upload costs neither the answer nor a second read', LONG, async () => {
  const { origin: server, stop } = await startStandIn()
  onTestFinished(async () => void (await stop()))
  const options = { server, userDataDirectory: createFolder() }
  const read = async (name: string) => (await fetch(`${server}/stand-in/${name}`)).json()
  const setFaults = (faults: object[]) => sendJson('PUT', `${server}/stand-in/faults`, faults)
  const readLedger = async () =>
    readFileSync(join(options.userDataDirectory, 'store/agent-local-tool-marker-ledger-v4'), 'utf8')

  const first = await openForTest(options)
  const { page } = first
  await signIn(page)
  await poll(() => read('capture')).toMatchObject({ devices: [{ isReady: false }] })
  const connected = page.evaluate(() => zenqoDesktop!.connectLinkedIn())
  await (await first.linkedInPage()).getByRole('button', { name: 'Sign in' }).click({ timeout: TIMEOUT_MS })
  await connected
  // Cookies reach the disk only now and then, and at a quit.
  await first.stop()

  const second = await openForTest(options)
  await setFaults([{ path: '/api/device/v1/local-tools/complete', delayMs: TIMEOUT_MS, drops: true }])
  const field = second.page.getByRole('textbox', { name: /^Ask anything/ })
  await field.fill('Search LinkedIn for engineer')
  await field.press('Enter')
  await poll(readLedger).toContain('terminal_pending')
  await wait(STORAGE_FLUSH_MS)
  process.kill(-second.child.pid!, 'SIGKILL')
  await second.ended
  await setFaults([])

  const third = await openForTest(options)
  // Home opens on its overview, with the transcript hidden behind it.
  await third.page.getByText('from your Mac').first().waitFor({ state: 'attached' })
  const { requests }: { requests: { path: string }[] } = await read('linkedin')
  expect(requests.filter(({ path }) => path.includes('/search/results/people/'))).toHaveLength(1)
})
