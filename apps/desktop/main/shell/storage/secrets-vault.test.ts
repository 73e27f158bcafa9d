/*
 * Runs the vault on a fake keychain and a real directory, and looks at the files as well as at the
 * answers. Each test opens a vault of its own, so the keychain can be switched off in one without
 * touching the others.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { createSecretsVault } from './secrets-vault.ts'

function openVault() {
  const { keychain, process } = createFakeShell()
  const directory = join(process.userDataDirectory, 'vault')
  return { keychain, directory, vault: createSecretsVault(keychain, directory) }
}

test('a secret lies encrypted on the disk and comes back in the clear', () => {
  const { vault, directory } = openVault()
  vault.put('device-token', 'hush')
  expect(readFileSync(join(directory, 'device-token')).includes('hush')).toBe(false)
  expect(vault.get('device-token')).toBe('hush')
  vault.clear('device-token')
  expect(vault.get('device-token')).toBeNull()
})

test('without a keychain a secret can only be cleared', () => {
  const { vault, keychain } = openVault()
  vault.put('here', 'hush')
  keychain.isAvailable = false
  expect(() => vault.get('here')).toThrow('keychain-unavailable')
  expect(() => vault.put('new', 'hush')).toThrow('keychain-unavailable')
  // The refused `put` left no file, and `get` looks for the file before it asks for the keychain,
  // so a missing secret reads as null even now.
  expect(vault.get('new')).toBeNull()
  vault.clear('here')
  expect(vault.get('here')).toBeNull()
})

test.each(['', 'Upper', 'under_score', '../escape'])('the key "%s" is refused', key => {
  const { vault, directory } = openVault()
  expect(() => vault.put(key, 'hush')).toThrow(`secrets: invalid key "${key}"`)
  expect(() => vault.get(key)).toThrow('invalid key')
  expect(() => vault.clear(key)).toThrow('invalid key')
  // The key is checked before a path is built from it, so a refused `put` does not even create the
  // directory.
  expect(existsSync(directory)).toBe(false)
})
