/*
 * Checks the naming rule on its own, then saves a file through the fake shell, whose dialog is
 * replaced by one that returns a fixed path.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { CH } from '@zenqo/contracts/desktop/channels.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { openFakePage } from '../../../platform/testing/fake-page.ts'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { registerSaveFile, safeFileName } from './save-file.ts'

// Separators turn into underscores before the ends are trimmed: "../../.ssh/config" becomes
// ".._.._.ssh_config" and then loses its leading dots. Each "é" takes two bytes, so 100 of the 300
// fit into 200.
test.each([
  ['Q3 plan.pdf', 'Q3 plan.pdf'],
  ['../../.ssh/config', '_.._.ssh_config'],
  ['.zshrc', 'zshrc'],
  ['invoice\u202Efdp.app', 'invoice_fdp.app'],
  ['..', 'download'],
  [`${'é'.repeat(300)}.txt`, `${'é'.repeat(100)}.txt`],
])('a suggested name stays a plain file name (%#)', (name, expected) => expect(safeFileName(name)).toBe(expected))

test('a file is saved also where it can’t be marked as a download', async () => {
  const shell = createFakeShell()
  const chosen = join(shell.process.userDataDirectory, 'a.bin')
  shell.system.showSaveDialog = async () => chosen
  registerSaveFile(shell, createFakeTime())
  // Byte 255 is not valid UTF-8, so a detour through text would show.
  const request = { name: 'a.bin', bytes: new Uint8Array([0, 255]) }
  expect(await openFakePage(shell).invoke(CH.SAVE_FILE, request)).toBe('saved')
  expect([...readFileSync(chosen)]).toEqual([0, 255])
})
