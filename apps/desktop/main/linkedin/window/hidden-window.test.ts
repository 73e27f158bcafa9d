import { join } from 'node:path'
import { LINKEDIN_ORIGIN } from '@zenqo/contracts/linkedin/addresses.ts'
import { systemTime as time } from '@zenqo/contracts/time.ts'
import { expect, onTestFinished, test } from 'vitest'
import { startStandIn } from '../../../../../tools/application.mjs'
import { buildBridges } from '../../../../../tools/build/scripts.mjs'
import { findBrowser } from '../../../../../tools/find-browser.mjs'
import { startShell, temporaryDirectory } from '../../../platform/chromium/testing/start-shell.ts'
import { createMemoryStore } from '../../shell/storage/key-value-store.ts'
import { guardWebContents } from '../../shell/window/guarded-windows.ts'
import { composeEngine } from '../engine.ts'
import { createConnectHost } from './connect-host.ts'

const poll = <Value>(read: () => Value) => expect.poll(read, { timeout: 20_000 })

test('the real window signs in and reads, and aborts a background read for a foreground one', async () => {
  const standIn = await startStandIn()
  onTestFinished(async () => void (await standIn.stop()))
  const site = `${standIn.origin}/stand-in/linkedin`
  const directory = temporaryDirectory()
  const bridgeDirectory = join(directory, 'built')
  await buildBridges(bridgeDirectory)
  const origins = { [LINKEDIN_ORIGIN]: standIn.origin }
  const { shell } = await startShell(directory, { browser: findBrowser()!, bridgeDirectory, origins })
  const createGuardedWindow = guardWebContents({ shell, time })
  const connectHost = createConnectHost({ shell, time, createGuardedWindow, devlog() {} })
  const { client, localToolHttp, readiness, runWithForegroundProviderLease } = composeEngine({
    connectHost,
    time,
    messages: shell.messages,
    storage: { engine: { persistent: createMemoryStore() } },
    onReauth() {},
    onCheckpoint() {},
    onPacingAnomaly() {},
  })

  await connectHost.ensureFeedLoaded()
  expect(await readiness.probe()).toBe('not-ready')
  const content = connectHost.webContents()
  const signedIn = new Promise(resolve => content.onLoadFinished(resolve))
  await content.runScript(`document.querySelector('button').click()`)
  await signedIn
  expect(await client.fetchSelfRealtimeContext()).toMatchObject({ memberId: expect.stringMatching(/^\d+$/) })
  const { connections } = await client.fetchConnectionsPage(0)
  const profiles = await client.fetchProfiles(connections.slice(0, 25).map(({ entityUrn }) => entityUrn!))
  expect(profiles.filter(({ status }) => status === 'available')).toHaveLength(25)

  const get = (url: string) => localToolHttp.fetch({ url, method: 'GET', headers: {}, timeoutMs: 20_000 })
  await fetch(site, { method: 'PUT', body: JSON.stringify({ mood: 'hanging' }) })
  const background = client.fetchOwnPublicIdStrict()
  const lastStatus = async () => {
    const { requests } = (await (await fetch(site)).json()) as { requests: { path: string; status: number | null }[] }
    return requests.findLast(({ path }) => path.endsWith('/me'))?.status
  }
  await poll(lastStatus).toBeNull()
  expect((await runWithForegroundProviderLease(() => get(`${LINKEDIN_ORIGIN}/feed/`))).status).toBe(200)
  expect(await background).toEqual({ ok: false, error: { kind: 'unavailable', status: 0 } })
  // The site answers a hanging request only when its connection is closed.
  await expect.poll(lastStatus, { timeout: 10_000 }).not.toBeNull()
})
