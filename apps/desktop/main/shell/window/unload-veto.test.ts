import { expect, test, vi } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { askBeforeUnload } from './unload-veto.ts'

type Shell = ReturnType<typeof createFakeShell>

test.each<[string, (shell: Shell) => unknown, discards: boolean, stays: boolean]>([
  ['the user keeps editing', () => {}, false, true],
  ['the user discards', () => {}, true, false],
  ['the application quits', shell => shell.process.onBeforeQuit.fire(), false, false],
  ['an update is installed', shell => shell.updater.onBeforeQuitForUpdate.fire(), false, false],
])('a page with unsaved edits when %s', (_, before, discards, stays) => {
  const shell = createFakeShell()
  shell.system.confirm = vi.fn(() => discards)
  const window = shell.windows.create({
    width: 1,
    height: 1,
    show: true,
    page: { partition: 'p', developerTools: false },
  })
  askBeforeUnload(window, shell)
  before(shell)
  expect(shell.windows.created[0]!.content.onUnloadVetoed.fire()).toBe(stays)
})
