import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { prepareUserData } from './user-data.mjs'

test('--fresh empties a folder that a start made, and no folder that held other files', () => {
  const parent = mkdtempSync(join(tmpdir(), 'zenqo-fresh-'))
  onTestFinished(() => rmSync(parent, { recursive: true }))
  const own = join(parent, 'own')
  prepareUserData(own, false)
  writeFileSync(join(own, 'vault'), '')

  prepareUserData(parent, false)
  expect(() => prepareUserData(parent, true)).toThrow('won’t empty')
  expect(existsSync(join(own, 'vault'))).toBe(true)
  prepareUserData(own, true)
  expect(existsSync(join(own, 'vault'))).toBe(false)
})
