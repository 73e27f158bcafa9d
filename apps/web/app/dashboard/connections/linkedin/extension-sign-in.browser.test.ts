import { handshake } from '@zenqo/contracts/extension-handshake.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { installExtension } from '../../../extension/testing/scripted-extension.ts'
import { SCOPE } from '../testing/records.ts'
import { createExtensionSignIn } from './extension-sign-in.ts'
import {
  clearLinkedInInstallIntent,
  installationIntent,
  pendingLinkedInInstall,
  saveInstallationIntent,
} from './install-intent.ts'

const UNAVAILABLE = { loggedIn: false, unavailable: true }

test.each([
  ['never opens its window', null, [], 22_000, 'silent'],
  ['reports the window closed', 'closed', [], 0, 'closed'],
  ["can't tell once", 'opened', [UNAVAILABLE], 60_000, 'awaiting'],
  ["can't tell twice", 'opened', [UNAVAILABLE, UNAVAILABLE], 2000, 'unavailable'],
  ['sees no sign-in for five minutes', 'ready', [], 300_000, 'refused'],
  ['signs in while the server fails', 'opened', [{ loggedIn: true }], 0, 'record-failed'],
])('an extension that %s', async (_, status, answers, elapsedMs, phase) => {
  vi.stubGlobal('fetch', async () => Response.json({}, { status: 500 }))
  onTestFinished(() => void vi.unstubAllGlobals())
  const { on, send } = installExtension()
  on<object>(handshake.EVENT_OPEN_LINKEDIN_SIGNIN, request => {
    send(handshake.EVENT_LINKEDIN_SIGNIN_STATE, { requestId: 'another attempt', status: 'unavailable' })
    if (status) send(handshake.EVENT_LINKEDIN_SIGNIN_STATE, { ...request, status })
  })
  let checks = 0
  on(handshake.EVENT_CHECK_LINKEDIN_AUTH, () =>
    send(handshake.EVENT_LINKEDIN_AUTH_RESULT, answers[checks++] ?? { loggedIn: false }),
  )
  const deps = { scope: SCOPE, time: createFakeTime(), onSilent: vi.fn(), onRecorded: vi.fn() }
  const signIn = createExtensionSignIn(deps)
  onTestFinished(signIn.run(false))
  await deps.time.advance(elapsedMs)
  await expect.poll(signIn.getPhase).toBe(phase)
  expect(deps.onSilent).toHaveBeenCalledTimes(phase === 'silent' ? 1 : 0)
  expect(deps.onRecorded).not.toHaveBeenCalled()
})

test('"Add to Chrome" opens the store, waits for the extension, and gives up once its reloads are spent', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  onTestFinished(() => open.mockRestore())
  onTestFinished(clearLinkedInInstallIntent)
  const time = createFakeTime()
  const signIn = createExtensionSignIn({ scope: SCOPE, time, onSilent() {}, onRecorded() {} })
  const stop = signIn.run(false)
  expect(signIn.getPhase()).toBe('missing')
  signIn.install()
  expect(open).toHaveBeenCalledWith(expect.stringContaining('/detail/'), '_blank', 'noopener,noreferrer')
  expect([signIn.getPhase(), pendingLinkedInInstall(SCOPE.userId, time.now())]).toEqual(['installing', true])

  saveInstallationIntent({ ...installationIntent(time.now())!, reloads: 3 })
  window.dispatchEvent(new Event('focus'))
  expect([signIn.getPhase(), pendingLinkedInInstall(SCOPE.userId, time.now())]).toEqual(['missing', false])

  signIn.install()
  stop()
  installExtension()
  onTestFinished(signIn.run(true))
  expect(signIn.getPhase()).toBe('awaiting')
})
