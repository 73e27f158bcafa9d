import { expect, test, vi } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { askBeforeUnload } from './unload-veto.ts'

test.each([
  ['the user keeps editing', false, false, true],
  ['the user discards', false, true, false],
  ['the application quits', true, false, false],
])('a page with unsaved edits when %s', (_, isQuitting, discards, stays) => {
  const shell = createFakeShell()
  shell.system.confirm = vi.fn(() => discards)
  const window = shell.windows.create({
    width: 1,
    height: 1,
    show: true,
    page: { partition: 'p', developerTools: false },
  })
  askBeforeUnload(window, { system: shell.system, isQuitting: () => isQuitting })
  expect(shell.windows.created[0]!.content.onUnloadVetoed.fire()).toBe(stays)
})
