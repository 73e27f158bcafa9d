/*
 * Drives writeChosenFile through its fallback: creating a file beside the chosen one is refused,
 * so the partial file goes to the system's temporary directory. One write breaks off halfway and a
 * second one succeeds.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { writeChosenFile } from './write-chosen-file.ts'

// With `spy`, the module's functions keep working while `open` can be given another
// implementation.
vi.mock('node:fs/promises', { spy: true })

test('where only the chosen file may be written, it is replaced by a complete one or stays as it was', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zenqo-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const chosen = join(folder, 'plan.pdf')
  writeFileSync(chosen, 'an older one')
  // The real `open` is fetched here because the mocked one would call itself.
  const { open: create } = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises')
  vi.mocked(open).mockImplementation(async (path, ...options) => {
    // EPERM is the one code that leads to the fallback; another would be thrown on.
    if (dirname(String(path)) === folder) throw Object.assign(new Error('not permitted'), { code: 'EPERM' })
    return create(path, ...options)
  })

  const interrupted = writeChosenFile(chosen, 0o600, async file => {
    await file.writeFile('half')
    throw new Error('connection lost')
  })
  await expect(interrupted).rejects.toThrow('connection lost')
  expect(readFileSync(chosen, 'utf8')).toBe('an older one')
  await writeChosenFile(chosen, 0o600, file => file.writeFile('new'))
  expect(readFileSync(chosen, 'utf8')).toBe('new')
  expect(readdirSync(folder)).toEqual(['plan.pdf'])
})
