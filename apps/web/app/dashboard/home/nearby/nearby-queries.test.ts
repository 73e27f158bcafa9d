import { acquisitionHashSql } from '@zenqo/local-db/mirror/internal-tables/replication-tables.ts'
import { acquisitionKey } from '@zenqo/local-db/replication/slices/acquisition-key.ts'
import { openTestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { tableKey } from '@zenqo/local-db/replication/table-key.ts'
import { afterAll, beforeEach, expect, test } from 'vitest'
import { cityPointQuery, hasAllContactsQuery, nearbyCountQuery } from './nearby-queries.ts'

const mirror = await openTestMirror()
const scope = mirror.db.admission.admission
afterAll(() => mirror.close())
beforeEach(async () => void (await mirror.engine.exec('DELETE FROM contacts')))

const KM = 180 / Math.PI / 6371

const addPerson = (latitude: number, longitude: number, { archived = false, self = false } = {}) =>
  mirror.insert('contacts', {
    full_name: 'Ann',
    latitude,
    longitude,
    location_city: ' Bergen ',
    is_archived: archived,
    is_self: self,
  })

test.for<[string, [number, number], [number, number], number]>([
  ['49.9 km north', [60, 5], [60 + 49.9 * KM, 5], 1],
  ['50.1 km north, inside the box', [60, 5], [60 + 50.1 * KM, 5], 0],
  ['across the antimeridian', [0, 179.8], [0, -179.9], 1],
  ['across the pole', [89.9, 0], [89.9, 180], 1],
])('counts a person %s', async ([, [latitude, longitude], person, count]) => {
  await addPerson(...person)
  await addPerson(latitude, longitude, { archived: true })
  await addPerson(latitude, longitude, { self: true })
  expect(await mirror.read(nearbyCountQuery(scope, { latitude, longitude }))).toEqual([{ count }])
})

test('a city lies where most of its people are', async () => {
  for (const latitude of [59, 60.5, 60.5]) await addPerson(latitude, 5)
  const rows = await mirror.read(cityPointQuery(scope, { name: 'Bergen, Norway', label: 'BERGEN' }))
  expect(rows).toEqual([{ latitude: 60.5, longitude: 5 }])
})

test('all contacts are there once the last page is', async () => {
  const hasAllAfter = async (after: string | undefined, complete: boolean) => {
    const acquisition = acquisitionKey('contacts', { kind: 'page', ...(after && { after }) })
    await mirror.engine.query(
      `INSERT INTO _sync_coverage (table_name, acquisition, acquisition_hash, value)
       VALUES ($1, $2, ${acquisitionHashSql('$2')}, $3)`,
      [tableKey(scope.workspaceId, 'contacts'), acquisition, { rows: 60, complete, next: null }],
    )
    return mirror.read(hasAllContactsQuery(scope))
  }
  expect(await hasAllAfter(undefined, false)).toEqual([{ has_all: false }])
  expect(await hasAllAfter(crypto.randomUUID(), true)).toEqual([{ has_all: true }])
})
