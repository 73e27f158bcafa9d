import { mkdirSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { createFileStore } from './file-store.ts'

test('values of any key are kept apart, also the empty one, and come back from the disk', async () => {
  const directory = join(createFakeShell().process.userDataDirectory, 'store')
  const store = createFileStore(directory)
  expect(await store.get('a:b')).toBeNull()
  await store.remove('a:b')
  await store.set('a:b', 'Zoë 🎈')
  await store.set('a_b', '')
  expect(readdirSync(directory).sort()).toEqual(['a_3ab', 'a_5fb'])
  expect(statSync(join(directory, 'a_3ab')).mode & 0o777).toBe(0o600)

  const reopened = createFileStore(directory)
  expect(await reopened.get('a:b')).toBe('Zoë 🎈')
  expect(await reopened.get('a_b')).toBe('')
  await reopened.remove('a:b')
  expect(await store.get('a:b')).toBeNull()
})

test('a write that fails throws and leaves nothing behind', async () => {
  const directory = createFakeShell().process.userDataDirectory
  mkdirSync(join(directory, 'key'))
  await expect(createFileStore(directory).set('key', 'value')).rejects.toThrow('directory')
  expect(readdirSync(directory)).toEqual(['key'])
})
