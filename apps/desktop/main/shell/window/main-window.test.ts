import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { createMainWindow } from './create-main-window.ts'
import { guardWebContents } from './guarded-windows.ts'
import { createMainWindowKeeper } from './main-window.ts'

function createMain() {
  const shell = createFakeShell()
  const createGuardedWindow = guardWebContents({ shell, time: createFakeTime() })
  const mainWindow = createMainWindowKeeper({
    create: () => createMainWindow({ shell, createGuardedWindow, isQuitting: () => false, devlog: () => {} }),
    onShow: () => {},
  })
  return { shell, mainWindow }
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
  mainWindow.show().close()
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
