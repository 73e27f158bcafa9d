/*
 * Checks which saved stores are opened, refused or converted. Each case has a store with a random
 * name, so none meets what another left behind. Stores that need no conversion go straight to the
 * upgrade function, while refusals and the conversion go through the persistent engine, as its
 * callers would see them.
 */
import { expect, test } from 'vitest'
import { makeStore, readWholeStore } from '../../testing/saved-store.ts'
import { createPersistentEngine } from '../persistent-engine.ts'
import { upgradeEngineStorage } from './upgrade-engine-storage.ts'

const text = (text: string) => new TextEncoder().encode(text)
/**
 * The second file is there only so that the store holds more than its version record.
 */
const version = (contents: unknown) => ({ '/PG_VERSION': contents, '/postmaster.opts': text('x') })

// An empty store of version 22 is raised to 23, while an empty one of version 23 already counts as
// current. The line break after 18 must not matter, as the record is trimmed.
test.each([
  ['without entries, before this version', { version: 22 }],
  ['without entries, as a first start that was cut short leaves it', { version: 23 }],
  ['current', { version: 23, files: version(text('18\n')) }],
  ['current, with its version in a blob', { version: 23, files: version(new Blob(['18'])) }],
])('opens a store %s', async (_, contents) => {
  const name = crypto.randomUUID()
  await makeStore(name, contents)
  const store = await upgradeEngineStorage(name)
  expect(store.version).toBe(23)
  store.close()
})

const unknownVersion = 'This application cannot open the saved database version.'
// Both versions have to fit together: 18 belongs to store version 23, and 17 to an earlier one. A
// blank record is not the same as an empty store, so it is refused, too. The `Uint16Array` is
// refused for its type, whatever it contains.
test.each([
  ['of a later store version', { version: 24, files: version(text('18')) }, unknownVersion],
  ['of a later store version, without entries', { version: 24 }, unknownVersion],
  ['of a later database', { version: 23, files: version(text('19')) }, unknownVersion],
  ['whose database is older than its version', { version: 23, files: version(text('17')) }, unknownVersion],
  ['whose database is newer than its version', { version: 22, files: version(text('18')) }, unknownVersion],
  ['with an empty version record', { version: 23, files: version(text(' ')) }, unknownVersion],
  [
    'whose version record has no contents',
    { version: 22, files: version(undefined) },
    'The saved database has an unsupported version record.',
  ],
  [
    'whose version record is no text',
    { version: 22, files: version(new Uint16Array([0x37_31])) },
    'The saved database has an unsupported version record.',
  ],
  [
    'without a version record',
    { version: 22, files: { '/base': undefined } },
    'The saved database is missing its version record.',
  ],
  ['of another kind', { version: 1, objectStore: 'OTHER' }, 'The saved database has an unsupported filesystem.'],
])('refuses a store %s, and leaves it as it was', async (_, contents, message) => {
  const name = crypto.randomUUID()
  await makeStore(name, contents)
  // Read in full before and after, so that a changed version or entry would show as well as a lost
  // one.
  const before = await readWholeStore(name)
  await expect(createPersistentEngine({ dataDir: `idb://${name}` })).rejects.toMatchObject({
    message: `${message} Your saved data has been preserved.`,
    code: 'LOCAL_DB_STORAGE_UPGRADE_REQUIRED',
  })
  expect(await readWholeStore(name)).toEqual(before)
})

/** Has the older engine save a database; returns what it read from it. */
async function saveWithOlderEngine(options: { dataDir: string; script: string; query: string }) {
  const worker = new Worker(new URL('../../testing/older-engine-worker.ts', import.meta.url), { type: 'module' })
  worker.postMessage(options)
  // The listener is in time although the message has been posted already, because an answer can
  // arrive only in a later task.
  const rows = await new Promise(resolve =>
    worker.addEventListener('message', ({ data }) => resolve(data), { once: true }),
  )
  worker.terminate()
  return rows
}

test('opens a store of the older engine with the same rows', { timeout: 240_000 }, async () => {
  const dataDir = `idb://${crypto.randomUUID()}`
  // Rows and names are chosen for the hard parts of copying. Without row 7, 1024 rows remain,
  // exactly two batches of 512, with a gap in their positions. Tabs and backslashes need escaping
  // in COPY's text format, and the dropped and the generated column must stay out of the column
  // list. Schema `other` is copied before `public`, so its reference to `people` can't be in force
  // yet.
  const script = `
    CREATE TYPE mood AS ENUM ('fine', 'great');
    CREATE TABLE people (
      id serial PRIMARY KEY, name text NOT NULL, nicknames text[], mood mood, details jsonb, met_at timestamptz,
      gone text, loud text GENERATED ALWAYS AS (upper(name)) STORED
    );
    ALTER TABLE people DROP COLUMN gone;
    INSERT INTO people (name, nicknames, mood, details, met_at)
    SELECT E'Ana\\t\\\\' || i, ARRAY['a', NULL, 'b "c"'], 'great', '{"b": [1, null]}', timestamptz '2024-03-31 01:30+01'
    FROM generate_series(1, 1025) AS i;
    DELETE FROM people WHERE id = 7;
    CREATE SCHEMA other;
    CREATE TABLE other."Odd ""name""" (person int REFERENCES people);
    INSERT INTO other."Odd ""name""" VALUES (1), (NULL);
    CREATE TABLE empty ();
    CREATE MATERIALIZED VIEW names AS SELECT name FROM people;`
  // As text, since the two engines hand some values to the page in different forms.
  const query = `
    SELECT to_jsonb(people)::text AS person, (SELECT count(*)::int FROM other."Odd ""name""") AS others,
      (SELECT count(*)::int FROM names) AS names
    FROM people ORDER BY id`
  const rows = await saveWithOlderEngine({ dataDir, script, query })

  const engine = await createPersistentEngine({ dataDir })
  expect((await engine.query(query)).rows).toEqual(rows)
  // The copied rows bring their own ids, so only a sequence that was carried over, too, gives an
  // id above 1025. One that began again at 1 would collide with the first row.
  const added = await engine.query<{ id: number }>("INSERT INTO people (name) VALUES ('New') RETURNING id")
  expect(added.rows[0]?.id).toBeGreaterThan(1025)
  await engine.close()
  const again = await createPersistentEngine({ dataDir })
  // 1025 rows were inserted, one was deleted and one added after the conversion. Finding them at a
  // second opening shows that the converted store and the later insert were both saved.
  expect((await again.query('SELECT count(*)::int FROM people')).rows).toEqual([{ count: 1025 }])
  await again.close()
})
