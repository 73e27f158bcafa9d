import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../tools/application.mjs'
import { createFolder } from './folder.ts'
import { openForTest, signIn } from './open.ts'
import { sendJson } from './send-json.ts'
import { LONG, TIMEOUT_MS } from './timeouts.ts'

const poll = <Value>(read: () => Value) => expect.poll(read, { timeout: TIMEOUT_MS })

test('the sample phone links, and its chats reach the server once and in order, also across a kill', LONG, async () => {
  const standIn = await startStandIn()
  onTestFinished(async () => void (await standIn.stop()))
  const options = { server: standIn.origin, userDataDirectory: createFolder() }
  const journal = async (): Promise<{ seq: number; ops: { kind: string }[] }[]> =>
    (await fetch(`${standIn.origin}/stand-in/whatsapp/journal`)).json()
  const setFaults = (faults: object[]) => sendJson('PUT', `${standIn.origin}/stand-in/faults`, faults)
  // Takes the number from names that end in a hyphen, twelve digits and `.json`:
  // `-000000000003.json` gives 3. Other names give an empty list, which `flatMap` drops.
  const waitingSeqs = () =>
    readdirSync(join(options.userDataDirectory, 'whatsapp/outbox')).flatMap(
      name => /-(\d{12})\.json$/.exec(name)?.slice(1).map(Number) ?? [],
    )

  const first = await openForTest(options)
  await signIn(first.page)
  await first.page.getByRole('link', { name: 'Home', exact: true }).waitFor()
  const readState = (page = first.page) => page.evaluate(() => zenqoDesktop!.whatsappGetState())
  expect(await first.page.evaluate(() => zenqoDesktop!.whatsappConnect())).toMatchObject({
    state: 'pairing',
    error: null,
  })
  await poll(readState).toMatchObject({ qrDataUrl: expect.stringMatching(/^data:image\/svg\+xml/) })

  // The server stores the first batch, but the host never learns of it, and so still has it when it is killed.
  await setFaults([{ path: '/api/device/v1/whatsapp/events', losesResponse: true }])
  await poll(journal).toMatchObject({
    0: { seq: 0, ops: { 0: { kind: 'chats' }, 1: { kind: 'contacts' }, 2: { kind: 'messages' } } },
  })

  await poll(() => waitingSeqs().length).toBeGreaterThan(1)
  // The negative pid signals the whole process group, so the helpers in it die too. SIGKILL can't
  // be caught, so no shutdown code gets to tidy the outbox.
  process.kill(-first.child.pid!, 'SIGKILL')
  await first.ended
  // Read only after the process has ended, when it can no longer change the folder.
  const unconfirmed = waitingSeqs()
  await setFaults([])

  const second = await openForTest(options)
  // Numbers start at 0, so with 2 as the highest waiting one, more than 3 entries means that a
  // later batch has arrived as well.
  await poll(async () => (await journal()).length).toBeGreaterThan(Math.max(...unconfirmed) + 1)
  await poll(() => readState(second.page)).toMatchObject({ state: 'connected', pendingBatches: 0, error: null })
  const seqs = (await journal()).map(({ seq }) => seq)
  // `keys()` gives 0 up to the length less one, so a repeat such as 0, 0, 1 fails against 0, 1, 2.
  expect(seqs).toEqual([...seqs.keys()])
})
