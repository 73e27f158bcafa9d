/*
 * Tests presence, provisioning and the dashboard's retries against a scripted extension that marks
 * the page and answers events. Fake time drives the timeouts, and a stubbed `fetch` plays the
 * server that mints grants. Each grant ends in the number of its mint, which shows whether a grant
 * was sent again or replaced.
 */
import { handshake } from '@zenqo/contracts/extension-handshake.ts'
import { err } from '@zenqo/contracts/result.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { awaitExtensionPresent, extensionAnswersPing, readExtensionState } from './presence.ts'
import { keepProvisioned } from './provisioning/keep-provisioned.ts'
import { createProvisioner } from './provisioning/provisioner.ts'
import { installExtension, sampleGrant } from './testing/scripted-extension.ts'

// `startProvisioner` replaces the global `fetch`, which must not reach the next test.
afterEach(() => void vi.unstubAllGlobals())

/**
 * The user must be the one provisioned and the device id not empty, or the answer counts as a
 * rejection. `READY` carries the same device.
 */
const ACCEPTED = { success: true, userId: 'robin', deviceId: 'device' }
const READY = { ok: true, data: { kind: 'ready', deviceId: 'device' } }

// "5beta" is read as 5. In the last row nothing marks the extension as authed, so user and device
// stay hidden, and only `announcedDeviceId` shows the device.
test.each([
  [{ zenqoExtension: 'other' }, { present: false }],
  [{ zenqoExtension: 'installed' }, { present: true, outdated: true }],
  [{ zenqoExtensionVersion: '3' }, { present: true, outdated: true }],
  [
    { zenqoExtension: 'installed', zenqoExtensionVersion: '5beta' },
    { version: 5, outdated: false },
  ],
  [
    { zenqoExtensionUser: 'u', zenqoExtensionDevice: 'd' },
    { userId: null, deviceId: null, announcedDeviceId: 'd' },
  ],
])('reads the marks %o', (marks, state) => {
  installExtension(marks)
  expect(readExtensionState()).toMatchObject(state)
})

test("the grace counts from the page's load, and a pong during the ping is heard", async () => {
  const time = createFakeTime()
  const clock = { time, moduleInitAtMs: time.monotonic() }
  const early = awaitExtensionPresent(5000, clock)
  await time.advance(2500)
  // 2500 ms after the load, a grace of 2000 is over and gives false at once, while the early wait
  // of 5000 goes on.
  expect(await awaitExtensionPresent(2000, clock)).toBe(false)
  const extension = installExtension()
  expect(await early).toBe(true)
  // The pong is sent while the ping is still being dispatched, so it is heard only if the listener
  // was there first.
  extension.on(handshake.EVENT_EXTENSION_PING, () => extension.send(handshake.EVENT_EXTENSION_PONG, {}))
  expect(await extensionAnswersPing(300, time)).toBe(true)
})

/** The server answers mints with these statuses, then with 200. */
function startProvisioner(...statuses: number[]) {
  const time = createFakeTime()
  let mints = 0
  // `mints` is read for the grant before it is raised, so the first grant is 0 and takes the first
  // status. Two minutes of validity outlast the attempts here, so expiry never forces a mint.
  vi.stubGlobal('fetch', async () =>
    Response.json(sampleGrant(mints, time.now() + 120_000), { status: statuses[mints++] ?? 200 }),
  )
  async function finish<Value>(run: Promise<Value>) {
    const done = vi.fn()
    void run.then(done)
    // Moves in small steps because a retry sets its timer only after earlier promises have
    // settled.
    await vi.waitUntil(() => time.advance(2000).then(() => done.mock.calls.length), { timeout: 20_000, interval: 5 })
    return run
  }
  return { ...createProvisioner(time), finish }
}

// The last column lists the mint behind each grant received. In the last case, "true" as a string
// is rejected and uses up grant 0. Grant 1 then gets no answer, so the third attempt sends it
// again: 0, 1, 1.
test.each([
  ['retries a busy server', [503, 429], [ACCEPTED], READY, ['2']],
  ['stops when the session is refused', [401], [], { error: { code: 'auth_required', retryable: false } }, []],
  ['sends an unanswered grant again', [], [null, ACCEPTED], READY, ['0', '0']],
  ['mints again after an answer for another user', [], [{ ...ACCEPTED, userId: 'kim' }, ACCEPTED], READY, ['0', '1']],
  ['gives up after three attempts', [], [{ success: 'true' }], { error: { code: 'ack_timeout' } }, ['0', '1', '1']],
])('provisioning %s', async (_, statuses, answers, result, serials) => {
  const received = installExtension().acknowledge(...answers)
  const { provisionExtensionSession, finish } = startProvisioner(...statuses)
  const run = provisionExtensionSession('robin')
  // A second call for the same user joins the run under way.
  expect(provisionExtensionSession('robin')).toBe(run)
  expect(await finish(run)).toMatchObject(result)
  expect(received.map(({ grant }) => grant.at(-1))).toEqual(serials)
})

test('onboarding never sends a redeemed grant again, and accepts no other user', async () => {
  // The second answer names another user, so that run fails, and its only attempt allows no retry.
  const received = installExtension().acknowledge(ACCEPTED, { ...ACCEPTED, userId: 'kim' })
  const { provisionExtensionForOnboarding } = startProvisioner()
  expect(await provisionExtensionForOnboarding('robin')).toBe(true)
  expect(await provisionExtensionForOnboarding('robin')).toBe(false)
  expect(new Set(received.map(({ grant }) => grant)).size).toBe(2)
})

test('the dashboard tries twice, then waits until the user comes back', async () => {
  const time = createFakeTime()
  const provision = vi.fn(async () => err({ code: 'ack_timeout' as const, retryable: true }))
  onTestFinished(keepProvisioned(provision, time))
  // Long past the recovery delay of 4000 ms, so a third run would show.
  await time.advance(60_000)
  expect(provision).toHaveBeenCalledTimes(2)
  // Focus counts only after a blur. The new run still waits for a timer of 0 ms, hence the advance
  // below.
  for (const name of ['blur', 'focus']) window.dispatchEvent(new Event(name))
  await time.advance(0)
  expect(provision).toHaveBeenCalledTimes(3)
})
