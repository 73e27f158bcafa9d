import { EventEmitter } from 'node:events'
import type { BrowserWindow } from 'electron'
import { expect, test, vi } from 'vitest'
import type { WebContent } from '../desktop-shell.ts'
import { createElectronWindow } from './electron-window.ts'

vi.mock('electron', () => ({}))

test('a window stays visible while ⌘H hides the application', () => {
  const native = Object.assign(new EventEmitter(), {
    show() {},
    hide() {},
    isDestroyed: () => false,
    /** Electron's answer after ⌘H. */
    isVisible: () => false,
  })
  const window = createElectronWindow(native as unknown as BrowserWindow, {} as WebContent, { show: false })
  expect(window.isVisible).toBe(false)
  window.show()
  expect(window.isVisible).toBe(true)
  window.hide()
  expect(window.isVisible).toBe(false)
})
