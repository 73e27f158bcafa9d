/*
 * Checks both ways that `forwardLink` can go: to an instance that holds the lock, or to a newly
 * opened application. Electron's `app` and `execFile` are mocked, so nothing is really started.
 */
import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { createElectronProcess } from './electron-process.ts'

/**
 * Vitest moves `vi.mock` above the imports, so what its factories use must be hoisted as well.
 */
const { app, open } = vi.hoisted(() => ({
  app: { on: vi.fn(), getVersion: () => '1', isPackaged: true } as Record<string, unknown>,
  open: vi.fn(),
}))
vi.mock('electron', () => ({ app }))
vi.mock('node:child_process', () => ({ execFile: open }))

/** Two processes of the application, of which the first may hold the lock. */
function start({ isRunning }: { isRunning: boolean }) {
  const running = new EventEmitter()
  const release = vi.fn()
  Object.assign(app, {
    on: running.on.bind(running),
    // Stands in for both processes: a refused lock emits `second-instance` at once on the same
    // emitter, so the shell that forwards also receives the link.
    requestSingleInstanceLock(data: unknown) {
      if (isRunning) running.emit('second-instance', {}, ['Zenqo', '--mcp-stdio'], '/', data)
      return !isRunning
    },
    releaseSingleInstanceLock: release,
  })
  // Node's own `process` lacks these two, which Electron adds.
  Object.assign(process, {
    getSystemVersion: () => '26.1',
    resourcesPath: '/Applications/Zenqo.app/Contents/Resources',
  })
  return { shell: createElectronProcess({ resourcesDirectory: '' }), release }
}

test('a forwarded link reaches the running application', () => {
  const { shell } = start({ isRunning: true })
  const onOpenUrl = vi.fn()
  shell.onOpenUrl(({ url }) => onOpenUrl(url))
  shell.forwardLink('zenqo://open')
  expect(onOpenUrl.mock.calls).toEqual([['zenqo://open']])
  expect(open).not.toHaveBeenCalled()
})

test('a forwarded link starts the application when none runs, which then finds the lock free', () => {
  const { shell, release } = start({ isRunning: false })
  shell.forwardLink('zenqo://open')
  const options = ['-n', '-a', '/Applications/Zenqo.app', 'zenqo://open']
  expect(open).toHaveBeenCalledWith('/usr/bin/open', options, expect.anything())
  // The order matters: an application opened before the release could find the lock still taken.
  expect(release).toHaveBeenCalledBefore(open)
})
