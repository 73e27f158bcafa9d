import { existsSync, mkdirSync, mkdtempSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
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

test('the relay looks where the application started last: on a Mac in Electron or in Chromium', async () => {
  const home = mkdtempSync(join(tmpdir(), 'zenqo-home-'))
  onTestFinished(() => rmSync(home, { recursive: true }))
  vi.stubEnv('HOME', home)
  vi.stubEnv('XDG_CONFIG_HOME', '')
  onTestFinished(() => void vi.unstubAllEnvs())
  vi.resetModules()
  const { findUserData } = await import('./user-data.mjs')
  const [electron, chromium] = [
    join(home, 'Library/Application Support/zenqo-development'),
    join(home, '.config/zenqo'),
  ]
  const start = (directory: string, seconds: number) => {
    mkdirSync(directory, { recursive: true })
    writeFileSync(join(directory, 'mcp-local.token'), '')
    utimesSync(join(directory, 'mcp-local.token'), seconds, seconds)
  }
  expect([findUserData('linux'), findUserData('darwin')]).toEqual([chromium, electron])
  start(chromium, 1)
  expect(findUserData('darwin')).toBe(chromium)
  start(electron, 2)
  expect([findUserData('linux'), findUserData('darwin')]).toEqual([chromium, electron])
})
