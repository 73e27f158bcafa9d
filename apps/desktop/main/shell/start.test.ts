import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { createShellEvent } from '../../platform/shell-event.ts'
import { createFakeShell } from '../../platform/testing/fake-shell.ts'
import { createFileStore } from './storage/file-store.ts'
import { createSecretsVault } from './storage/secrets-vault.ts'
import { start } from './start.ts'

vi.mock('../mcp/stdio-shim.ts', () => ({ runMcpStdioShim: () => new Promise(() => {}) }))

type FakeShell = ReturnType<typeof createFakeShell>
const CREDENTIAL = {
  version: 1,
  deviceToken: 'token',
  userId: '7d1f0d6e-0000-4000-8000-000000000001',
  deviceId: '7d1f0d6e-0000-4000-8000-00000000000a',
  apiBaseUrl: 'https://zenqo.example',
  expiresAt: 1_800_000_000,
}

const printed = vi.spyOn(console, 'log').mockImplementation(() => {})
const complained = vi.spyOn(console, 'error').mockImplementation(() => {})
afterEach(() => vi.clearAllMocks())

async function run(shell: FakeShell, environment: NodeJS.ProcessEnv = {}, link?: string) {
  const time = createFakeTime()
  const pageFiles = join(shell.process.userDataDirectory, 'renderer')
  mkdirSync(pageFiles, { recursive: true })
  writeFileSync(join(pageFiles, 'index.html'), 'page')
  start({ shell, time, environment, pageFiles })
  if (link) shell.process.onOpenUrl.fire({ url: link })
  await time.advance(0)
  return time
}

/** Leaves out the hidden LinkedIn window, which every start creates. */
const appWindows = (shell: FakeShell) =>
  shell.windows.created.filter(({ options }) => options.page.bridge === 'app-page')

function signIn(shell: FakeShell) {
  const vault = createSecretsVault(shell.keychain, join(shell.process.userDataDirectory, 'vault'))
  vault.put('device-credential-v1', JSON.stringify(CREDENTIAL))
}

test.each([
  ['a signed-out start', false, undefined, 1],
  ['a signed-in start', true, undefined, 0],
  ['a signed-in start by a link', true, 'zenqo://open', 1],
  ['a signed-in start by a mailbox that was connected', true, 'zenqo://oauth/connected?provider=google&success=1', 1],
])('%s opens its windows', async (_, isSignedIn, link, windows) => {
  const shell = createFakeShell()
  if (isSignedIn) signIn(shell)
  await run(shell, {}, link)
  expect(appWindows(shell)).toHaveLength(windows)

  shell.process.onSecondInstance.fire({ arguments: ['zenqo', '--flag'] })
  expect(appWindows(shell)).toHaveLength(windows)
  shell.process.onSecondInstance.fire({ arguments: ['zenqo', 'zenqo://open'] })
  expect(appWindows(shell)).toHaveLength(1)
})

test('the Dock opens no window before the start has decided about it', async () => {
  const shell = createFakeShell()
  signIn(shell)
  const ready = createShellEvent<void>()
  shell.process.whenReady = () => new Promise(resolve => ready(resolve))
  const time = await run(shell)
  shell.process.onActivate.fire()
  ready.fire()
  await time.advance(0)
  expect(appWindows(shell)).toHaveLength(0)
  shell.process.onActivate.fire()
  expect(appWindows(shell)).toHaveLength(1)
})

test.each([
  ['the Dock', ({ process }: FakeShell) => process.onActivate.fire()],
  ['a link', ({ process }: FakeShell) => process.onOpenUrl.fire({ url: 'zenqo://open' })],
  ['the menu bar', ({ trays }: FakeShell) => trays.created[0]!.press('Open zenqo')],
])('opened by %s while it quits, the application starts again with a window', async (_, open) => {
  for (const link of [undefined, 'zenqo://open']) {
    const shell = createFakeShell()
    signIn(shell)
    const time = await run(shell, {}, link)
    shell.process.quit()
    open(shell)
    await time.advance(10_000)
    expect(appWindows(shell)).toHaveLength(link ? 1 : 0)
    expect(shell.process.ended).toEqual({ code: 0, relaunches: true })
    const next = createFakeShell({ process: { userDataDirectory: shell.process.userDataDirectory } })
    await run(next)
    expect(appWindows(next)).toHaveLength(1)
  }
})

test('the page is answered, and another page is refused', async () => {
  const shell = createFakeShell()
  await run(shell)
  const { content } = appWindows(shell)[0]!
  expect(await content.invoke('app:info')).toMatchObject({ appName: 'zenqo', origin: 'app://zenqo' })
  expect(await content.invoke('desktop:update-status')).toMatchObject({ phase: 'idle', currentVersion: '0.1.0' })
  content.url = 'https://www.linkedin.com/feed/'
  expect(await content.invoke('app:info')).toBeNull()
  expect(await content.invoke('desktop:linkedin-connect')).toEqual({ ok: false, error: { kind: 'forbidden-origin' } })
})

test('the menu bar shows no sync of a page that has closed', async () => {
  const shell = createFakeShell()
  signIn(shell)
  await run(shell, {}, 'zenqo://open')
  const [window] = appWindows(shell)
  const { userId } = CREDENTIAL
  const summary = { userId, ready: true, syncing: true, lastSyncedAt: '2026-01-02T09:00:00.000Z', issues: [] }
  await window!.content.invoke('desktop:connections-attention', summary)
  const title = () => shell.trays.created[0]!.menu.find(item => item.kind === 'action')?.label
  expect(title()).toBe('Syncing…')
  window!.close()
  expect(title()).toBe('All set')
})

test('the next user does not inherit the LinkedIn session of the former one', async () => {
  const shell = createFakeShell()
  await run(shell)
  const { version: _, ...bundle } = CREDENTIAL
  const provision = (userId: string) =>
    appWindows(shell)[0]!.content.invoke('auth:mint-provision', { ...bundle, userId })
  await provision(bundle.userId)
  const { timesCleared } = shell.session('persist:linkedin')
  await provision(bundle.userId)
  expect(shell.session('persist:linkedin').timesCleared).toBe(timesCleared)
  await provision('7d1f0d6e-0000-4000-8000-000000000002')
  expect(shell.session('persist:linkedin').timesCleared).toBe(timesCleared + 1)
})

test.each([
  ['has another key', true, [{ kind: 'absent' }, null, 1]],
  ['is locked', false, [{ kind: 'unavailable' }, 'LinkedIn', 0]],
])('a start whose keychain %s lets a new user in only without the former one', async (_, isAvailable, expected) => {
  const shell = createFakeShell({ keychain: { isAvailable } })
  const { userDataDirectory } = shell.process
  const formerKeychain = { ...shell.keychain, isAvailable: true, encrypt: (text: string) => Buffer.from(text) }
  const vault = createSecretsVault(formerKeychain, join(userDataDirectory, 'vault'))
  vault.put('device-credential-v1', JSON.stringify(CREDENTIAL))
  const store = createFileStore(join(userDataDirectory, 'store'))
  await store.set('connections:bulk-hash-cache', 'LinkedIn')
  await run(shell)
  const { content } = appWindows(shell)[0]!
  expect([
    await content.invoke('auth:credential-state'),
    await store.get('connections:bulk-hash-cache'),
    shell.session('persist:linkedin').timesCleared,
  ]).toEqual(expected)
})

test.each([
  ['with its link', 'zenqo://open', 0],
  ['without a link after a second', undefined, 1000],
])('a second instance quits %s', async (_, link, wait) => {
  const shell = createFakeShell({ process: { requestSingleInstanceLock: () => false } })
  const time = await run(shell, {}, link)
  await time.advance(wait)
  expect(shell.process.ended).toMatchObject({ code: 0 })
  expect(shell.process.forwardedLinks).toEqual(link ? [link] : [])
  expect(shell.process.urlSchemes).toEqual([])
  expect(shell.windows.created).toEqual([])
})

test('the relay of an assistant forwards what macOS meant for the application', async () => {
  const shell = createFakeShell({ process: { arguments: ['--mcp-stdio'] } })
  await run(shell, {}, 'zenqo://auth?nonce=1')
  shell.process.onActivate.fire()
  expect(shell.process.forwardedLinks).toEqual(['zenqo://auth?nonce=1', 'zenqo://open'])
  expect(shell.process.ended).toBeNull()
})

test('a start that fails quits', async () => {
  const shell = createFakeShell()
  shell.session = () => {
    throw new Error('no session')
  }
  await run(shell)
  expect(complained).toHaveBeenCalledWith('[zenqo-desktop] boot failed', new Error('no session'))
  expect(shell.process.ended).toMatchObject({ code: 0 })
})

test('another name than its own would lose the local store, so nothing starts', async () => {
  const shell = createFakeShell({ process: { setName: () => {} } })
  await expect(run(shell)).rejects.toThrow('Risk R1')
})

const SELF_CHECK = { ZENQO_PACKAGED_MAIN_SMOKE: '1', ZENQO_PACKAGED_MAIN_SMOKE_USER_DATA: '/tmp' }

test.each([
  ['a development build', false, SELF_CHECK],
  ['a relative folder', true, { ...SELF_CHECK, ZENQO_PACKAGED_MAIN_SMOKE_USER_DATA: 'tmp' }],
  ['no folder', true, { ZENQO_PACKAGED_MAIN_SMOKE: '1' }],
])('the self-check refuses %s', async (_, isPackaged, environment) => {
  const shell = createFakeShell({ process: { isPackaged } })
  await run(shell, environment)
  expect(complained).toHaveBeenCalledWith('[zenqo-desktop] invalid packaged-main smoke environment')
  expect(shell.process.ended).toMatchObject({ code: 1 })
})

test('the self-check starts no service', async () => {
  const shell = createFakeShell({ process: { isPackaged: true } })
  await run(shell, SELF_CHECK)
  await expect.poll(() => shell.process.ended, { timeout: 30_000 }).toBeTruthy()
  expect(printed.mock.calls).toEqual([['ZENQO_PACKAGED_WHATSAPP_RUNTIME_READY'], ['ZENQO_PACKAGED_MAIN_READY']])
  expect(shell.process.ended).toMatchObject({ code: 0 })
  expect(shell.windows.created).toEqual([])
})
