import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { createFakeShell } from '../../../platform/testing/fake-shell.ts'
import { createUpdater } from './updater.ts'

const MINUTE = 60_000

function start({ isPackaged = true } = {}) {
  const time = createFakeTime()
  const shell = createFakeShell({ process: { isPackaged } })
  // The test says what the check finds.
  shell.updater.check = async () => void shell.updater.timesChecked++
  return { time, updater: shell.updater, updates: createUpdater({ shell, time }) }
}

test('a release is found, downloaded and ready, whatever later checks say', () => {
  const { updater, updates } = start()
  const seen: unknown[] = []
  updates.subscribe(({ phase, version, ...rest }) => seen.push([phase, version, ...Object.values(rest)]))
  expect(updates.installNow()).toBe(false)
  updater.onEvent.fire({ kind: 'progress', percent: 5 })
  updater.onEvent.fire({ kind: 'available', version: '2.0' })
  for (const percent of [42.7, 42.9, NaN, 150, -1]) updater.onEvent.fire({ kind: 'progress', percent })
  updater.onEvent.fire({ kind: 'downloaded', version: '2.0' })
  updater.onEvent.fire({ kind: 'error', error: new Error('offline') })
  updater.onEvent.fire({ kind: 'none' })
  expect(seen).toEqual([
    ['checking', null],
    ['downloading', '2.0'],
    ['downloading', '2.0', 42],
    ['downloading', '2.0', 100],
    ['downloading', '2.0', 0],
    ['ready', '2.0'],
  ])
  expect(updates.checkNow(true)).toBe(false)
  expect(updates.installNow()).toBe(true)
  expect(updater.timesInstalled).toBe(1)
})

test('checks run at the start, every four hours, and between them at most once in five minutes', async () => {
  const { time, updater, updates } = start()
  const check = vi.spyOn(updater, 'check')
  updater.onEvent.fire({ kind: 'none' })
  expect(updates.checkNow(true)).toBe(false)
  await time.advance(2 * MINUTE)
  expect(updates.checkNow()).toBe(false)
  expect(updates.checkNow(true)).toBe(true)
  await time.advance(5 * MINUTE)
  expect(updates.checkNow()).toBe(true)
  await time.advance(233 * MINUTE)
  expect(check).toHaveBeenCalledTimes(3)
})

test('a check that fails can be tried again', async () => {
  const { time, updater, updates } = start()
  await time.advance(0)
  updater.check = () => Promise.reject(new Error('offline'))
  updates.checkNow(true)
  await time.advance(0)
  expect(updates.snapshot()).toEqual({ phase: 'error', version: null })
  expect(updates.checkNow(true)).toBe(true)
})

test('a development build never looks', async () => {
  const { time, updater, updates } = start({ isPackaged: false })
  await time.advance(300 * MINUTE)
  expect(updates.checkNow(true)).toBe(false)
  expect([updater.timesChecked, updates.snapshot().phase]).toEqual([0, 'idle'])
})
