/*
 * Draws a table and one of its slices at random, for a test to request from the mirror. Slices
 * that refer to contacts get ids read from the server just before.
 */
import type { Acquisition } from '@zenqo/local-db/replication/slices/acquisition.ts'
import type { ServerDatabase } from '../database/server-database.ts'
import type { Random } from '../sample/world/random.ts'

/** A slice that some screen could ask for. */
export async function pickSlice(database: ServerDatabase, random: Random): Promise<[table: string, Acquisition]> {
  // A new random text each time reorders the contacts, so the three chosen differ from call to
  // call. They exist when read, but a later change may delete them before the slice is fetched.
  const { rows } = await database.read(reader =>
    reader.query<{ id: string }>('SELECT id FROM contacts ORDER BY md5(id::text || $1) LIMIT 3', [random.hex(8)]),
  )
  const ids = rows.map(row => row.id)
  const [id = ''] = ids
  return random.pick<[string, Acquisition]>([
    ['tasks', { kind: 'current' }],
    ['tasks', { kind: 'history' }],
    ['tasks', { kind: 'page' }],
    ['tasks', { kind: 'related', column: 'unified_contact_id', id }],
    ['contacts', { kind: 'page' }],
    ['contacts', { kind: 'ids', ids }],
    ['contacts', { kind: 'lookup', field: 'email', value: '%a%' }],
    ['mailbox_messages', { kind: 'inbox' }],
    ['mailbox_messages', { kind: 'inbox', folder: 'archive' }],
    ['mailbox_messages', { kind: 'inbox', folder: 'trash' }],
    ['mailbox_messages', { kind: 'related', column: 'from_contact_id', id }],
    ['feed_events', { kind: 'current' }],
  ])
}
