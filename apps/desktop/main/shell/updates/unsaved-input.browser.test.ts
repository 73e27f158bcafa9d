import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import type { ShellWindow } from '../../../platform/desktop-shell.ts'
import { hasUnsavedInput } from './unsaved-input.ts'

/** This very page, as the window that is asked. */
const thisWindow = {
  isDestroyed: false,
  content: { runScript: async (source: string) => new Function(`return ${source}`)() as unknown },
}

test.each([
  ['<p>Hello</p><input value="  "><textarea></textarea>', false],
  ['<input type="search" value="Mara">', true],
  ['<textarea>Dear Mara</textarea>', true],
  ['<div contenteditable>Dear Mara</div>', true],
  ['<div contenteditable="false">Dear Mara</div>', false],
  ['<input type="password" value="hush"><input type="checkbox" value="on">', false],
  ['<input value="Mara" disabled><textarea readonly>Dear Mara</textarea>', false],
  ['<textarea aria-hidden="true">Dear Mara</textarea>', false],
  ['<input value="Personal" data-saved-input>', false],
  ['<div data-unsaved-input></div>', true],
])('%s: %s', async (html, isUnsaved) => {
  document.body.innerHTML = html
  expect(await hasUnsavedInput(thisWindow as unknown as ShellWindow, createFakeTime())).toBe(isUnsaved)
})
