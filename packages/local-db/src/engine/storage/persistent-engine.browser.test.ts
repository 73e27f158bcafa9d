import { expect, it } from 'vitest'
import { createPersistentEngine } from './persistent-engine.ts'

it('keeps', async () => {
  const dataDir = `idb://${crypto.randomUUID()}`
  const t = performance.now()
  const engine = await createPersistentEngine({ dataDir })
  console.log('first', performance.now() - t)
  await engine.exec('CREATE TABLE people (id int PRIMARY KEY, name text)')
  await engine.query("INSERT INTO people SELECT i, 'name ' || i FROM generate_series(1, 10000) i")
  for (let i = 0; i < 5; i++) {
    const t = performance.now()
    await engine.query("UPDATE people SET name = 'x' WHERE id = $1", [i + 100])
    console.log('write', performance.now() - t)
  }
  await engine.close()
  const t2 = performance.now()
  const again = await createPersistentEngine({ dataDir })
  console.log('warm', performance.now() - t2)
  expect((await again.query("SELECT count(*)::int FROM people WHERE name = 'x'")).rows).toEqual([{ count: 5 }])
})
