/*
 * Runs `locatedContacts` against a test database filled with raw SQL, and checks which contacts
 * come back, when the list keeps its identity and when partial results are handed over. Each test
 * opens its own mirror and refreshes more than once on the same `db`, since the kept list belongs
 * to that object.
 */
import { userId, workspaceId } from '@zenqo/local-db/engine/testing/sample-store.ts'
import { openTestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { expect, test } from 'vitest'
import { locatedContacts } from './located-contacts.ts'

test('the map has the located people of the network, and the same list until one changes', async () => {
  const { db, engine, close } = await openTestMirror()
  const berlin = { full_name: 'Ann &amp; Bo', latitude: 52.52, longitude: 13.405, location_city: 'Berlin' }
  // Only the first is expected back. Each of the others changes what should keep it out.
  const people = [
    { ...berlin, last_touch_at: '2026-01-02T00:00:00Z' },
    { ...berlin, longitude: null },
    { ...berlin, latitude: 'NaN' },
    { ...berlin, is_archived: true },
    { ...berlin, relationship_type: 'lead', data_source: 'discovery' },
    { ...berlin, user_id: crypto.randomUUID() },
  ]
  for (const person of people) {
    // `person` comes last, so that its own `user_id` replaces the default one.
    const row = { user_id: userId, workspace_id: workspaceId, ...person }
    await engine.query(
      `INSERT INTO contacts (${Object.keys(row)}) VALUES (${Object.keys(row).map((_, place) => `$${place + 1}`)})`,
      Object.values(row),
    )
  }
  const first = await locatedContacts(db).refresh()
  // The lengths must match too, so this also shows that the other five were left out.
  expect(first).toMatchObject([
    {
      fullName: 'Ann & Bo',
      placeId: '52.5200,13.4050',
      locationCity: 'Berlin',
      photoUrl: null,
      lastTouchAt: Date.UTC(2026, 0, 2),
    },
  ])
  // `toBe` compares identity: an equal copy would fail.
  expect(await locatedContacts(db).refresh()).toBe(first)

  await engine.query(`UPDATE contacts SET location_city = 'Potsdam' WHERE id = $1`, [first[0]!.id])
  expect(await locatedContacts(db).refresh()).toMatchObject([{ id: first[0]!.id, locationCity: 'Potsdam' }])
  await close()
})

test('during the first reading of a large network, the map gets parts of it', async () => {
  const { db, engine, close } = await openTestMirror()
  await engine.query(
    `INSERT INTO contacts (user_id, workspace_id, full_name, latitude, longitude, headline)
     SELECT $1, $2, 'Person ' || n, 52.52, 13.405, repeat('x', 1000) FROM generate_series(1, 2000) AS n`,
    [userId, workspaceId],
  )
  const parts: number[] = []
  const contacts = locatedContacts(db)
  expect(await contacts.refresh(undefined, part => parts.push(part.length))).toHaveLength(2000)
  expect(parts.length).toBeGreaterThan(1)
  // Each part includes the one before, so the second is about twice the first. A precision of -2
  // allows a difference of less than 50.
  expect(parts[1]).toBeCloseTo(2 * parts[0]!, -2)

  await engine.query(`UPDATE contacts SET full_name = 'Ann'`)
  // The 0 is a marker for any call at all: after a complete reading, even a change to every row
  // hands over no parts.
  await contacts.refresh(undefined, () => parts.push(0))
  expect(parts).not.toContain(0)
  await close()
})
