/*
 * Runs the record queries' SQL on a real test engine and compares the result with the TypeScript
 * rule or with rows worked out by hand. The tests share one mirror, opened before the first and
 * closed after the last. Only the test of a company's people stores rows; the others hand their
 * data over as parameters, so they don't depend on what the tables hold.
 */
import { userId, workspaceId } from '@zenqo/local-db/engine/testing/sample-store.ts'
import { openTestMirror, type TestMirror } from '@zenqo/local-db/replication/testing/open-test-mirror.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { inNetworkSql, isOutsideNetwork, outsideNetworkSql } from './network.ts'
import { COMPANY_CONTACT_RECORDS_SQL, containsLookup } from './record-queries.ts'

let mirror: TestMirror
beforeAll(async () => {
  mirror = await openTestMirror()
})
afterAll(() => mirror.close())

test('the network has the same bounds in queries and on screen', async () => {
  // Three types, four sources and three values of `isSelf` give 36 people. The nulls matter most:
  // a comparison with null yields null in SQL but false in TypeScript, and both sides have to end
  // up with a plain true or false.
  const people = [null, 'lead', 'friend'].flatMap(relationshipType =>
    [null, 'discovery', 'linkedin_import', 'manual'].flatMap(dataSource =>
      [null, false, true].map(isSelf => ({ relationshipType, dataSource, isSelf })),
    ),
  )
  // One fragment gets the alias and the other none, so both ways of writing the columns are run.
  // The rows are compared by position and therefore have to come back in the order of the array.
  const { rows } = await mirror.engine.query(
    `SELECT ${outsideNetworkSql('c')} AS outside, ${inNetworkSql()} AS inside
     FROM jsonb_to_recordset($1) AS person ("relationshipType" text, "dataSource" text, "isSelf" boolean),
       LATERAL (SELECT "relationshipType" AS relationship_type, "dataSource" AS data_source, "isSelf" AS is_self) AS c`,
    [JSON.stringify(people)],
  )
  const expected = people.map(({ isSelf, ...person }) => {
    // `IS NOT TRUE` treats a null like false, so a null becomes false here too. A lead from
    // "discovery" with a null `isSelf` is outside: true, inside: false.
    const outside = isOutsideNetwork({ ...person, isSelf: isSelf === true })
    return { outside, inside: !outside && !isSelf }
  })
  expect(rows).toEqual(expected)
})

test('the people of a company: those whom the user knows, the latest contact first', async () => {
  const company = '55555555-5555-4555-8555-555555555555'
  // A bare name is somebody whom the query should find; what follows a name changes just what that
  // case is about. "Early b" is stored before "Early a" with the same date, so only the sorting by
  // name can put them right. "Early a" is found through the other companies and has no current
  // one, hence no website.
  const people: [name: string, more?: Record<string, unknown>][] = [
    ['Never'],
    ['Late', { last_touch_at: '2026-01-02' }],
    ['Early b', { last_touch_at: '2026-01-01' }],
    ['Early a', { last_touch_at: '2026-01-01', current_company_gid: null, other_company_gids: [company] }],
    ['Elsewhere', { current_company_gid: null }],
    ['Archived', { is_archived: true }],
    ['The user', { is_self: true }],
    ['Imported lead', { relationship_type: 'lead', data_source: 'linkedin_import' }],
    ["A colleague's", { user_id: workspaceId }],
  ]
  for (const [full_name, more] of people) {
    const row = { user_id: userId, workspace_id: workspaceId, full_name, current_company_gid: company, ...more }
    // Keys and values of one object come in the same order, so the nth placeholder meets the nth
    // column. The array of names turns into a comma-separated list inside the template.
    const columns = Object.keys(row)
    await mirror.engine.query(
      `INSERT INTO contacts (${columns}) VALUES (${columns.map((_, i) => `$${i + 1}`)})`,
      Object.values(row),
    )
  }
  await mirror.engine.query(
    `INSERT INTO user_companies (user_id, workspace_id, global_company_id, website) VALUES ($1, $2, $3, 'acme.example')`,
    [userId, workspaceId, company],
  )
  // The limit is one more than the four people expected, so a person let in by mistake would show
  // up instead of being cut off.
  const { rows } = await mirror.db.query(COMPANY_CONTACT_RECORDS_SQL, [userId, workspaceId, company, 5])
  expect(rows.map(row => [row['full_name'], row['current_company_website']])).toEqual([
    ['Late', 'acme.example'],
    ['Early a', null],
    ['Early b', 'acme.example'],
    ['Never', 'acme.example'],
  ])
})

// The search is trimmed and put in lower case before its wildcards are escaped. Unescaped, "50%"
// would also find "saves 500", and "a_b" would find "axb", since % stands for any text and _ for
// any one character.
test.each([
  ['saves 50% \\o/ a_b', ' 50% \\O/ A_B ', true],
  ['saves 500', '50%', false],
  ['axb', 'a_b', false],
])('whether "%s" has "%s" in it', async (text, search, isFound) => {
  const { rows } = await mirror.engine.query('SELECT $1 LIKE $2 AS found', [text, containsLookup(search)])
  expect(rows).toEqual([{ found: isFound }])
})
