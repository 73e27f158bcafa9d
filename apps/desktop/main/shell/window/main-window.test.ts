import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { createMainWindow } from './create-main-window.ts'
import { guardWebContents } from './guarded-windows.ts'
import { createMainWindowKeeper } from './main-window.ts'

function createMain() {
  const shell = createFakeShell()
  const time = createFakeTime()
  const createGuardedWindow = guardWebContents({ shell, time })
  const mainWindow = createMainWindowKeeper({
    create: () => createMainWindow({ shell, createGuardedWindow, isQuitting: () => false, time, devlog: () => {} }),
    onShow: () => {},
  })
  return { shell, time, mainWindow }
}

test.each([
  [
    { x: 0, y: 25, width: 1440, height: 900 },
    { width: 1280, height: 832, position: { x: 80, y: 59 } },
  ],
  [
    { x: -1024, y: 0, width: 1024, height: 700 },
    { width: 1024, height: 700, position: { x: -1024, y: 0 } },
  ],
])('on %j it opens at %j', (area, place) => {
  const { shell, mainWindow } = createMain()
  shell.system.workArea = () => area
  mainWindow.show()
  expect(shell.windows.created[0]!.options).toMatchObject(place)
})

test('a route waits for the page, which gets it once', () => {
  const { shell, mainWindow } = createMain()
  mainWindow.show('/dashboard/settings')
  const [first] = shell.windows.created
  first!.isMinimized = true
  mainWindow.show()
  expect(first).toMatchObject({ isMinimized: false, isVisible: true })
  expect(first!.content.sent.filter(({ channel }) => channel === 'desktop:window-action-available')).toHaveLength(2)
  expect(mainWindow.takeAction()).toEqual({ kind: 'route', route: '/dashboard/settings' })
  expect(mainWindow.takeAction()).toBeNull()
})

test('a closed window is replaced by a new one', () => {
  const { shell, mainWindow } = createMain()
  mainWindow.show()
  mainWindow.current!.close()
  expect(mainWindow.current).toBeNull()
  mainWindow.openAction({ kind: 'feedback' })
  expect(shell.windows.all()).toHaveLength(1)
  expect(mainWindow.takeAction()).toEqual({ kind: 'feedback' })
})

test('the page is notified of full screen, also after a reload', () => {
  const { shell, mainWindow } = createMain()
  mainWindow.show()
  const { content, ...window } = shell.windows.created[0]!
  const told = () => content.sent.filter(({ channel }) => channel === 'desktop:window-full-screen')
  shell.windows.created[0]!.isFullScreen = true
  window.onEnterFullScreen.fire()
  content.reloadIgnoringCache()
  expect(told().map(({ value }) => value)).toEqual([false, true, true])
})

test.each(['it has painted', '5 s have passed'])(
  'a new window stays hidden until %s, however often it is shown',
  async end => {
    const { shell, time, mainWindow } = createMain()
    const { create } = shell.windows
    shell.windows.create = options => Object.assign(create(options), { load: async () => {} })
    for (const _ of [1, 2]) mainWindow.show()
    const window = mainWindow.current!
    await time.advance(4999)
    expect(window.isVisible).toBe(false)
    if (end === 'it has painted') shell.windows.created[0]!.onReadyToShow.fire()
    else await time.advance(1)
    expect(window.isVisible).toBe(true)
  },
)

test('a page that crashed loads again where it was, and once a minute when it goes on crashing', async () => {
  const { shell, time, mainWindow } = createMain()
  mainWindow.show()
  const window = shell.windows.created[0]!
  const loads = vi.spyOn(window, 'load')
  window.content.url = 'app://zenqo/dashboard/people'
  for (const [wait, timesLoaded] of [
    [0, 1],
    [59_999, 1],
    [1, 2],
  ] as const) {
    window.content.onProcessGone.fire({ reason: 'crashed', exitCode: 5 })
    await time.advance(wait)
    expect(loads).toHaveBeenCalledTimes(timesLoaded)
  }
  expect(loads).toHaveBeenCalledWith('app://zenqo/dashboard/people')
})
