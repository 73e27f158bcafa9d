import { expect, test } from 'vitest'
import { safeFileName } from './save-file.ts'

test.each([
  ['Q3 plan.pdf', 'Q3 plan.pdf'],
  ['../../.ssh/config', '_.._.ssh_config'],
  ['.zshrc', 'zshrc'],
  ['invoice\u202Efdp.app', 'invoice_fdp.app'],
  ['..', 'download'],
  [`${'é'.repeat(300)}.txt`, `${'é'.repeat(100)}.txt`],
])('a suggested name stays a plain file name (%#)', (name, expected) => expect(safeFileName(name)).toBe(expected))
