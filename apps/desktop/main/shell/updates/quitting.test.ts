/*
 * Drives whole endings of the application on a fake shell and a fake clock, so that each wait can
 * be checked to the millisecond. An ending closes the window, waits for the page's last changes,
 * shuts the services down for one second, and only then quits or installs. What the host did last
 * stands in `shell.process.ended`. A second `createQuitting` over the same parts plays the next
 * start: it shares the user data directory, and with it the relaunch record, but no state in
 * memory.
 */
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { openFakePage } from '../../../platform/testing/fake-page.ts'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { createQuitting } from './quitting.ts'
import { createUpdater } from './updater.ts'

const MINUTE = 60_000

/** An application with an open window, whose services take a second to shut down. */
async function start({ isReady = true } = {}) {
  const time = createFakeTime()
  const shell = createFakeShell({ process: { isPackaged: true, version: '1.0' } })
  const page = openFakePage(shell, 'app://zenqo/dashboard/people')
  page.runScript = async () => false
  const updates = createUpdater({ shell, time })
  const shutDownServices = vi.fn(() => new Promise<void>(resolve => time.after(1000, resolve)))
  // Held in an object and read at the time of the call, so that a test can replace the promise
  // after `start` has returned.
  const changes = { settled: Promise.resolve() }
  const parts = {
    shell,
    updates,
    mainWindow: { current: shell.windows.created[0]! },
    whenChangesSettled: () => changes.settled,
    shutDownServices,
    time,
    devlog() {},
  }
  const quitting = createQuitting(parts)
  shell.process.onBeforeQuit(quitting.handleBeforeQuit)
  await time.advance(0)
  if (isReady) shell.updater.onEvent.fire({ kind: 'downloaded', version: '2.0' })
  // A throw counts as a refusal: the request resolves to false, and the host starts again or
  // quits.
  const refuse = () => {
    shell.updater.quitAndInstall = () => {
      throw new Error('read-only volume')
    }
  }
  return { time, shell, page, changes, quitting, shutDownServices, refuse, startAgain: () => createQuitting(parts) }
}

test('a quit waits for the services, which shut down once', async () => {
  const { time, shell, quitting, shutDownServices } = await start({ isReady: false })
  // With no update ready the request starts no shutdown, so the second that is measured below
  // begins with the quit.
  expect(await quitting.requestUpdateInstall()).toBe(false)
  shell.process.quit()
  shell.process.quit()
  await time.advance(999)
  expect(shell.process.ended).toBeNull()
  await time.advance(1)
  expect(shell.process.ended).toEqual({ code: 0, relaunches: false })
  expect(shutDownServices).toHaveBeenCalledTimes(1)
})

test.each(['quit', 'install'])('a %s closes the window and waits for its last changes, up to 5 s', async kind => {
  const { time, shell, changes, quitting, shutDownServices } = await start()
  changes.settled = new Promise(resolve => time.after(4000, resolve))
  if (kind === 'quit') shell.process.quit()
  else void quitting.requestUpdateInstall()
  // Both hold before the clock moves, because the shutdown runs up to its first wait within the
  // call itself.
  expect([shell.windows.all(), quitting.isUnderWay()]).toEqual([[], true])
  await time.advance(3999)
  expect(shutDownServices).not.toHaveBeenCalled()
  await time.advance(1)
  expect(shutDownServices).toHaveBeenCalled()
})

test('a server that does not answer holds a quit for 5 s', async () => {
  const { time, shell, changes } = await start()
  changes.settled = new Promise(() => {})
  shell.process.quit()
  // 5000 ms for the server that stays silent, then 1000 ms for the services: the end comes at
  // 6000.
  await time.advance(5999)
  expect(shell.process.ended).toBeNull()
  await time.advance(1)
  expect(shell.process.ended).toMatchObject({ code: 0 })
})

test('an install takes over from a quit that waits', async () => {
  const { time, shell, quitting, shutDownServices } = await start()
  shell.process.quit()
  // Both requests get the same promise, and it waits for the shutdown that the quit began. The
  // quit wakes up first, sees that an install is pending and leaves the ending to it.
  const installs = Promise.all([quitting.requestUpdateInstall(), quitting.requestUpdateInstall()])
  await time.advance(1000)
  expect(await installs).toEqual([true, true])
  expect([shell.updater.timesInstalled, shell.process.ended]).toEqual([1, { code: 0, relaunches: false }])
  expect(shutDownServices).toHaveBeenCalledTimes(1)
})

test('after an install that the user asked for, the window is there again', async () => {
  const { time, shell, quitting, startAgain } = await start()
  void quitting.requestUpdateInstall()
  await time.advance(1000)
  // Plays the start of the installed version. The record has then served its purpose and is
  // deleted, but its route is still handed out this once.
  shell.process.version = '2.0'
  expect(startAgain().takeRelaunchRoute()).toBe('/dashboard/people')
})

test('a refused install starts the application again where the user was', async () => {
  const { time, shell, quitting, refuse, startAgain } = await start()
  refuse()
  const install = quitting.requestUpdateInstall()
  await time.advance(1000)
  expect(await install).toBe(false)
  expect(shell.process.ended).toEqual({ code: 0, relaunches: true })
  expect(startAgain().takeRelaunchRoute()).toBe('/dashboard/people')
})

test('a user who quits during a refused install stays out', async () => {
  const { time, shell, quitting, refuse } = await start()
  refuse()
  void quitting.requestUpdateInstall()
  // The quit starts nothing of its own while an install is pending; it is only remembered, and
  // decides that the refusal ends in a plain quit instead of a relaunch.
  shell.process.quit()
  await time.advance(1000)
  expect(shell.process.ended).toEqual({ code: 0, relaunches: false })
})

test('an install that is accepted and then never comes starts the application again', async () => {
  const { time, shell, quitting } = await start()
  shell.updater.quitAndInstall = () => {}
  void quitting.requestUpdateInstall()
  // The two minutes count from the accepted installation, which comes after the second that the
  // services take.
  await time.advance(1000 + 2 * MINUTE - 1)
  expect(shell.process.ended).toBeNull()
  await time.advance(1)
  expect(shell.process.ended).toMatchObject({ relaunches: true })
})

test('an update installs itself once the user has been away and it has been ready for a while', async () => {
  const { time, shell, quitting, startAgain } = await start()
  quitting.installWhileIdle()
  shell.system.idleSeconds = () => 599
  // One second short of the idle limit for a whole hour. The polls note meanwhile that the version
  // is ready, so at 600 the next one installs, and the extra second is for the services.
  await time.advance(60 * MINUTE)
  shell.system.idleSeconds = () => 600
  expect(shell.process.ended).toBeNull()
  await time.advance(MINUTE + 1000)
  expect(shell.process.ended).toEqual({ code: 0, relaunches: false })
  expect(startAgain().takeRelaunchRoute()).toBe('/dashboard/people')
})

test('it does not right after the download, nor while something is unsaved or unknown', async () => {
  const { time, shell, page, quitting } = await start()
  shell.system.idleSeconds = () => 9999
  quitting.installWhileIdle()
  // The version counts as ready from the first poll, at minute 1, so at minute 5 it has been seen
  // for four minutes and needs five. The page still answers that nothing is unsaved, so this alone
  // holds the install back.
  await time.advance(5 * MINUTE)
  for (const answer of [async () => true, () => Promise.reject(new Error('gone')), () => new Promise(() => {})]) {
    page.runScript = answer
    // Two minutes give each answer two polls. A rejected question counts as a failed attempt, not
    // as permission.
    await time.advance(2 * MINUTE)
  }
  expect(shell.process.ended).toBeNull()
})

test('a version that is refused is tried twice, over restarts', async () => {
  const { time, shell, refuse, startAgain } = await start()
  refuse()
  shell.system.idleSeconds = () => 9999
  for (const isTried of [true, true, false]) {
    shell.process.ended = null
    const stop = startAgain().installWhileIdle()
    // The first poll comes at minute 1 and the gate opens at minute 6; with a second for the
    // services, 6.5 minutes hold one attempt and end before the next poll. Only the count in the
    // file passes from round to round: 0, 1, then 2, which is the limit.
    await time.advance(6.5 * MINUTE)
    expect(shell.process.ended !== null).toBe(isTried)
    // Without this the polls of an earlier round would go on and make attempts in the later ones.
    stop()
  }
})
