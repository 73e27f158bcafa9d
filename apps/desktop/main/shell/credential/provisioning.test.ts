/*
 * Exercises the device credential and the page's session through the channels that the app page
 * calls, against a fake shell, a memory store and a vault built on the fake keychain. Each test
 * gets its own set of objects from `start`, sends requests with `ask`, and compares the answers
 * with what the vault and the store then hold. Finishing an owed revocation has no channel, so
 * that test calls `provisioning` directly. Tests switch `page.url` and `keychain.isAvailable`
 * halfway, and every later request sees the change, so the order of the lines matters.
 */
import { join } from 'node:path'
import { CH } from '@zenqo/contracts/desktop/channels.ts'
import { expect, test, vi } from 'vitest'
import { openFakePage } from '../../../platform/testing/fake-page.ts'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { registerPageStorageIpc } from '../pages/page-storage.ts'
import { createMemoryStore } from '../storage/key-value-store.ts'
import { createSecretsVault } from '../storage/secrets-vault.ts'
import { registerAuthIpc } from './auth-channels.ts'
import { registerAuthSessionIpc } from './auth-session.ts'
import { forgetFormerUser } from './former-user.ts'
import { createProvisioning } from './provisioning.ts'
import { readStoredDeviceCredential } from './stored-credential.ts'

const mara = '7d1f0d6e-0000-4000-8000-000000000001'
const jon = '7d1f0d6e-0000-4000-8000-000000000002'
const device = '7d1f0d6e-0000-4000-8000-00000000000a'
/**
 * Accepted as it stands. Tests spread it and override a field to get another user or a refusal.
 */
const bundle = {
  deviceToken: 'token-of-mara',
  userId: mara,
  deviceId: device,
  apiBaseUrl: 'https://zenqo.example',
  expiresAt: 1_800_000_000,
}

function start() {
  const shell = createFakeShell()
  const store = createMemoryStore()
  const vault = createSecretsVault(shell.keychain, join(shell.process.userDataDirectory, 'vault'))
  const serverSession = shell.session('persist:zenqo-server')
  const onCredentialTransition = vi.fn()
  const provisioning = createProvisioning(
    { vault, store },
    {
      onCredentialTransition,
      // Runs the real removal, but with the server session alone, so its `timesCleared` counts how
      // often a former user was forgotten.
      forgetFormerUser: () => forgetFormerUser(store, [serverSession]),
    },
  )
  registerAuthIpc(shell.messages, provisioning)
  const pageSession = shell.session('persist:page')
  registerAuthSessionIpc(shell.messages, vault, registerPageStorageIpc(shell.messages, pageSession))
  const page = openFakePage(shell)
  const ask = (channel: string, value?: unknown) => page.invoke(channel, value)
  return { shell, vault, store, serverSession, pageSession, onCredentialTransition, provisioning, page, ask }
}

test('a credential is kept, told of, and revoked by its own user; the device id stays', async () => {
  const { vault, onCredentialTransition, ask } = start()
  // A key of older releases: it does not count as a credential, so the state below is still
  // absent, and keeping a new credential deletes it.
  vault.put('device-token', 'old')
  expect(await ask(CH.AUTH_CREDENTIAL_STATE)).toEqual({ kind: 'absent' })
  expect(await ask(CH.AUTH_SAVED_DEVICE_ID)).toBeNull()
  expect(await ask(CH.AUTH_MINT_PROVISION, bundle)).toEqual({ ok: true })
  expect(await ask(CH.AUTH_CREDENTIAL_STATE)).toEqual({ kind: 'present', userId: mara, deviceId: device })
  expect(vault.get('device-credential-v1')).toMatch(/^{"version":1,"deviceToken":/)
  expect(vault.get('device-token')).toBeNull()

  // The user is compared before anything is written or reported, so this refusal adds no
  // transition to the list below.
  expect(await ask(CH.AUTH_REVOKE, jon)).toEqual({ ok: false })
  expect(readStoredDeviceCredential(vault)?.deviceToken).toBe('token-of-mara')
  expect(await ask(CH.AUTH_REVOKE, mara)).toEqual({ ok: true })
  expect(await ask(CH.AUTH_CREDENTIAL_STATE)).toEqual({ kind: 'absent' })
  // The revocation saved the user and device ids under a separate key before it deleted the
  // credential.
  expect(await ask(CH.AUTH_SAVED_DEVICE_ID)).toBe(device)
  // With no credential left there is no owner to contradict, so any user id succeeds, and the
  // second 'revoked' is reported.
  expect(await ask(CH.AUTH_REVOKE, jon)).toEqual({ ok: true })
  expect(onCredentialTransition.mock.calls).toEqual([['provisioned'], ['revoked'], ['revoked']])
})

// Each row spoils one field of a valid bundle; `more` adds a key that the schema does not know.
// Parsing fails before the vault is touched.
test.each([{ more: 1 }, { expiresAt: 0 }, { expiresAt: 1.5 }, { userId: 'mara' }, { deviceToken: '' }])(
  'a bundle with %o is refused and nothing is kept',
  async change => {
    const { ask } = start()
    expect(await ask(CH.AUTH_MINT_PROVISION, { ...bundle, ...change })).toEqual({
      ok: false,
      error: expect.any(String),
    })
    expect(await ask(CH.AUTH_CREDENTIAL_STATE)).toEqual({ kind: 'absent' })
  },
)

test('another page gets refusals, and changes nothing', async () => {
  const { page, ask } = start()
  await ask(CH.AUTH_MINT_PROVISION, bundle)
  page.url = 'https://www.linkedin.com/feed'
  expect(await ask(CH.AUTH_MINT_PROVISION, { ...bundle, userId: jon })).toEqual({
    ok: false,
    error: 'forbidden-origin',
  })
  // A refusal has the shape of its channel's normal answer, so a null device id here looks the
  // same as on a computer that never had one.
  expect(await ask(CH.AUTH_REVOKE, mara)).toEqual({ ok: false })
  expect(await ask(CH.AUTH_SAVED_DEVICE_ID)).toBeNull()
  expect(await ask(CH.AUTH_CREDENTIAL_STATE)).toEqual({ kind: 'unavailable' })
  page.url = 'app://zenqo/'
  expect(await ask(CH.AUTH_CREDENTIAL_STATE)).toMatchObject({ userId: mara })
})

test('without a keychain a stored credential is unavailable, and no new one is kept', async () => {
  const { shell, ask } = start()
  await ask(CH.AUTH_MINT_PROVISION, bundle)
  shell.keychain.isAvailable = false
  expect(await ask(CH.AUTH_CREDENTIAL_STATE)).toEqual({ kind: 'unavailable' })
  // Throws instead of answering null, which would mean that this computer never had a device id.
  await expect(ask(CH.AUTH_SAVED_DEVICE_ID)).rejects.toThrow('device identity unavailable')
  expect(await ask(CH.AUTH_REVOKE, mara)).toEqual({ ok: false })
  expect(await ask(CH.AUTH_MINT_PROVISION, bundle)).toEqual({ ok: false, error: 'keychain-unavailable' })
})

test('a damaged credential is unavailable, reads as none, and is replaced', async () => {
  const { vault, ask } = start()
  // The bundle lacks `version: 1`, so the text can be decrypted but does not fit the stored
  // schema.
  vault.put('device-credential-v1', JSON.stringify(bundle))
  expect(await ask(CH.AUTH_CREDENTIAL_STATE)).toEqual({ kind: 'unavailable' })
  expect(readStoredDeviceCredential(vault)).toBeNull()
  // No identity is saved and the credential names nobody, so its owner counts as another user and
  // the former state is removed first.
  expect(await ask(CH.AUTH_MINT_PROVISION, bundle)).toEqual({ ok: true })
  expect(await ask(CH.AUTH_CREDENTIAL_STATE)).toMatchObject({ kind: 'present' })
})

test('the next person on this computer inherits nothing; the same one finds everything', async () => {
  const { store, serverSession, ask } = start()
  await ask(CH.AUTH_MINT_PROVISION, bundle)
  // One key from the list of the user's state, one outside it, and the claim state, of which only
  // `pending` may go.
  await store.set('enrichment:priority-queue', '["a contact of Mara"]')
  await store.set('linkedin:budget', 'of the computer')
  await store.set('capture:claim-state', JSON.stringify({ hwm: 7, pending: { seq: 7, claim: 'armed' } }))

  await ask(CH.AUTH_REVOKE, mara)
  await ask(CH.AUTH_MINT_PROVISION, bundle)
  // The credential is gone by now, so the saved identity tells that Mara has come back, and
  // nothing is removed.
  expect(await store.get('enrichment:priority-queue')).toContain('Mara')
  expect(serverSession.timesCleared).toBe(0)

  await ask(CH.AUTH_REVOKE, mara)
  await ask(CH.AUTH_MINT_PROVISION, { ...bundle, userId: jon })
  expect(await store.get('enrichment:priority-queue')).toBeNull()
  expect(await store.get('linkedin:budget')).toBe('of the computer')
  expect(JSON.parse((await store.get('capture:claim-state'))!)).toEqual({ hwm: 7, pending: null })
  expect(serverSession.timesCleared).toBe(1)
})

test('a credential is not kept while the former state cannot be removed', async () => {
  const { serverSession, ask } = start()
  await ask(CH.AUTH_MINT_PROVISION, bundle)
  // Clearing the sessions is the first step of forgetting and comes before the new credential is
  // written, so a failure here leaves Mara's in place.
  serverSession.clearStorage = async () => Promise.reject(new Error('disk full'))
  expect(await ask(CH.AUTH_MINT_PROVISION, { ...bundle, userId: jon })).toEqual({ ok: false, error: 'disk full' })
  expect(await ask(CH.AUTH_CREDENTIAL_STATE)).toMatchObject({ userId: mara })
})

test('a revocation waits for the provisioning before it', async () => {
  const { ask } = start()
  await ask(CH.AUTH_MINT_PROVISION, bundle)
  // Neither call is awaited before the other is made. Without the queue, the revocation would run
  // while Mara's state is being removed, find her credential still stored, and refuse Jon.
  const provisioned = ask(CH.AUTH_MINT_PROVISION, { ...bundle, userId: jon })
  const revoked = ask(CH.AUTH_REVOKE, jon)
  expect([await provisioned, await revoked]).toEqual([{ ok: true }, { ok: true }])
  expect(await ask(CH.AUTH_CREDENTIAL_STATE)).toEqual({ kind: 'absent' })
})

test('a revocation that failed is retried at the next start, unless a user signed in since', async () => {
  const { shell, provisioning, onCredentialTransition, ask } = start()
  // The revocation notes the user in the store before it gives up on the unreadable credential.
  // The keychain then returns, so that a later attempt can succeed.
  const fail = async () => {
    shell.keychain.isAvailable = false
    expect(await ask(CH.AUTH_REVOKE, mara)).toEqual({ ok: false })
    shell.keychain.isAvailable = true
  }
  await ask(CH.AUTH_MINT_PROVISION, bundle)
  await fail()
  await provisioning.finishRevocation()
  expect(await ask(CH.AUTH_CREDENTIAL_STATE)).toEqual({ kind: 'absent' })
  expect(onCredentialTransition.mock.calls).toEqual([['provisioned'], ['revoked']])

  await ask(CH.AUTH_MINT_PROVISION, bundle)
  await fail()
  // Keeping a credential deletes the note, even for the same user, so `finishRevocation` finds
  // nothing owed and leaves the new sign-in alone.
  await ask(CH.AUTH_MINT_PROVISION, bundle)
  await provisioning.finishRevocation()
  expect(await ask(CH.AUTH_CREDENTIAL_STATE)).toMatchObject({ kind: 'present' })
})

test("the page's session is kept for the page alone, and one that can't be read is no absent one", async () => {
  const { shell, page, ask } = start()
  expect(await ask(CH.AUTH_SESSION_READ)).toBeNull()
  expect(await ask(CH.AUTH_SESSION_KEEP, '{"access_token":"a"}')).toBe(true)
  expect(await ask(CH.AUTH_SESSION_KEEP, 7)).toBe(false)
  expect(await ask(CH.AUTH_SESSION_READ)).toBe('{"access_token":"a"}')

  page.url = 'https://www.linkedin.com/feed'
  expect(await ask(CH.AUTH_SESSION_READ)).toBeNull()
  expect(await ask(CH.AUTH_SESSION_FORGET)).toBe(false)
  page.url = 'app://zenqo/'
  shell.keychain.isAvailable = false
  // An unreadable session throws, since null would tell the page that nobody is signed in.
  // Forgetting works without the keychain, and afterwards there is nothing left to decrypt.
  await expect(ask(CH.AUTH_SESSION_READ)).rejects.toThrow('keychain-unavailable')
  expect(await ask(CH.AUTH_SESSION_FORGET)).toBe(true)
  expect(await ask(CH.AUTH_SESSION_READ)).toBeNull()
})

test('nobody is signed in while the storage is still being cleared, which would take what they type', async () => {
  const { pageSession, ask } = start()
  // Replaced by the promise's `resolve` once clearing begins, so the test decides when it ends.
  let endClearing = () => {}
  pageSession.clearLocalStorage = () =>
    new Promise(resolve => {
      endClearing = resolve
    })
  const cleared = ask(CH.LOCAL_STORAGE_CLEAR)
  // A second clearing that finishes in the meantime must not end the wait for the first.
  await ask(CH.DATABASES_CLEAR)
  const kept = vi.fn()
  const keeping = ask(CH.AUTH_SESSION_KEEP, '{"access_token":"a"}').then(kept)
  expect(await ask(CH.AUTH_SESSION_READ)).toBeNull()
  expect(kept).not.toHaveBeenCalled()
  endClearing()
  expect(await cleared).toBe(true)
  await keeping
  expect(await ask(CH.AUTH_SESSION_READ)).toBe('{"access_token":"a"}')
})
