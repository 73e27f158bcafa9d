import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { guardWebContents } from '../window/guarded-windows.ts'
import type { UpdateWindowView } from './update-window-view.ts'
import { withManualUpdateWindow } from './update-window.ts'
import { createUpdater } from './updater.ts'

async function start({ isPackaged = true } = {}) {
  const time = createFakeTime()
  const shell = createFakeShell({ process: { isPackaged, version: '1.0' } })
  // The test says what the check finds.
  shell.updater.check = async () => void shell.updater.timesChecked++
  const requestInstall = vi.fn(() => new Promise<boolean>(() => {}))
  const updates = withManualUpdateWindow(createUpdater({ shell, time }), {
    requestInstall,
    createGuardedWindow: guardWebContents({ shell, time }),
    currentVersion: '1.0',
  })
  await time.advance(0)
  shell.updater.onEvent.fire({ kind: 'none' })

  expect(updates.checkNow(true)).toBe(true)
  const [window] = shell.windows.created
  let view: UpdateWindowView | null = null
  window!.content.runScript = async source => {
    view = JSON.parse(/^renderUpdate\((.*)\)$/.exec(source)![1]!) as UpdateWindowView
  }
  await time.advance(0)
  const click = (action: string) =>
    window!.content.onWillNavigate.fire({ url: `app://zenqo/_update/${action}`, isMainFrame: true, isRedirect: false })
  return { time, shell, updates, requestInstall, window: window!, view: () => view!, click }
}

test('a check that the user asks for shows how the update stands, up to the restart', async () => {
  const { shell, updates, requestInstall, window, view, click } = await start()
  const { onEvent } = shell.updater
  expect(window.isVisible).toBe(true)
  expect(view()).toMatchObject({ headline: 'Checking for updates…', busy: true, progress: null })
  onEvent.fire({ kind: 'available', version: '2.0' })
  onEvent.fire({ kind: 'progress', percent: 31 })
  expect(view()).toMatchObject({ headline: 'Downloading version 2.0…', progress: 31 })
  click('restart')
  expect(requestInstall).not.toHaveBeenCalled()

  onEvent.fire({ kind: 'downloaded', version: '2.0' })
  expect(view()).toMatchObject({ headline: 'Version 2.0 is ready', action: 'restart', disabled: false })
  expect([click('restart'), click('restart')]).toEqual([true, true])
  expect(requestInstall).toHaveBeenCalledTimes(1)
  expect(view().disabled).toBe(true)

  updates.checkNow(true)
  expect(shell.windows.created).toHaveLength(1)
  window.close()
  updates.checkNow(true)
  expect(shell.windows.created).toHaveLength(2)
})

test('after a failure the user can try again; any other place is out of reach', async () => {
  const { time, shell, window, view, click } = await start()
  await time.advance(0)
  click('retry')
  expect(shell.updater.timesChecked).toBe(2)
  shell.updater.onEvent.fire({ kind: 'error', error: new Error('offline') })
  expect(view()).toMatchObject({ headline: 'Could not check for updates', action: 'retry' })
  click('retry')
  expect(shell.updater.timesChecked).toBe(3)
  expect(
    window.content.onWillNavigate.fire({ url: 'app://zenqo/index.html', isMainFrame: true, isRedirect: false }),
  ).toBe(true)
  window.content.openWindow('https://zenqo.example')
  expect(shell.system.opened).toEqual([])
})

test('a development build says that it is up to date', async () => {
  const { view } = await start({ isPackaged: false })
  expect(view()).toMatchObject({ headline: 'zenqo is up to date', detail: 'Version 1.0 is installed on this Mac.' })
})
