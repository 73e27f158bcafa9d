import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { askBeforeUnload, askBeforeUpdate } from './unload-veto.ts'

const OPTIONS = { width: 1, height: 1, show: true, page: { partition: 'p', developerTools: false } }

test.each([
  ['the user keeps editing', false, false, true],
  ['the user discards', false, true, false],
  ['the application quits', true, false, false],
])('a page with unsaved edits when %s', (_, isQuitting, discards, stays) => {
  const shell = createFakeShell()
  shell.system.confirm = vi.fn(() => discards)
  const window = shell.windows.create(OPTIONS)
  askBeforeUnload(window, { system: shell.system, isQuitting: () => isQuitting })
  expect(shell.windows.created[0]!.content.onUnloadVetoed.fire()).toBe(stays)
})

test.each([
  ['the page would lose nothing', false, false, true],
  ['the user keeps editing what it would lose', true, false, false],
  ['the user discards that', true, true, true],
])('an update that the user has chosen, when %s', async (_, wouldLose, discards, restarts) => {
  const shell = createFakeShell()
  shell.system.confirm = () => discards
  const current = shell.windows.create(OPTIONS)
  current.content.runScript = async () => wouldLose
  const mainWindow = { current, show() {} }
  expect(await askBeforeUpdate(mainWindow, { system: shell.system, time: createFakeTime() })).toBe(restarts)
})
