/*
 * Opens engines as a page does, over its own storage or in memory, and checks who may have a store
 * and which settings apply.
 */
import { expect, test, vi } from 'vitest'
import { createPersistentEngine } from './persistent-engine.ts'

vi.setConfig({ testTimeout: 120_000 })

test('a page that runs the database itself has it alone', async () => {
  const name = crypto.randomUUID()
  const open = () => createPersistentEngine({ dataDir: `idb://${name}`, owns: `test:idb://${name}` })
  const first = await open()
  await first.exec('CREATE TABLE people (id int); INSERT INTO people VALUES (1)')
  let isOpen = false
  // Both opens name the same lock, so this one waits until the first engine has closed. It must
  // then find both rows, including the one inserted while it waited.
  const second = open().then(engine => {
    isOpen = true
    return engine
  })
  await first.query('INSERT INTO people VALUES (2)')
  expect(isOpen).toBe(false)
  await first.close()
  expect((await (await second).query('SELECT id FROM people')).rows).toEqual([{ id: 1 }, { id: 2 }])
  await (await second).close()
})

test('runs in UTC, and in memory when no store is named', async () => {
  const engine = await createPersistentEngine({})
  expect((await engine.query('SHOW timezone')).rows).toEqual([{ TimeZone: 'UTC' }])
  await engine.close()
})
