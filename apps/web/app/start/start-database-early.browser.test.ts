import { deleteEngineStore } from '@zenqo/local-db/window/stored/delete-store.ts'
import { rememberOpening } from '@zenqo/local-db/window/stored/presence-marker.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ADMISSION_KEY } from '../session/admission-key.ts'
import { startDatabaseEarly } from './start-database-early.ts'

test('an engine that was started early lets its store go when another window signs out', async () => {
  const databaseName = `store-${crypto.randomUUID()}`
  const isOwned = async () => (await navigator.locks.query()).held?.some(({ name }) => name?.endsWith(databaseName))
  const other = document.body.appendChild(document.createElement('iframe'))
  onTestFinished(() => {
    other.remove()
    localStorage.clear()
  })
  rememberOpening(databaseName)
  localStorage.setItem(ADMISSION_KEY, JSON.stringify({ databaseName }))

  await startDatabaseEarly()
  await vi.waitUntil(isOwned, 30_000)
  other.contentWindow!.localStorage.removeItem(ADMISSION_KEY)
  await vi.waitUntil(async () => !(await isOwned()), 20_000)
  expect(await deleteEngineStore(databaseName)).toBe('deleted')
})
