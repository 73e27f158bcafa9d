/*
 * Runs the SQL for References headers in an embedded database engine, both the splitting into
 * message ids and the search for one id. All tests share one engine, opened before the first and
 * closed after the last. They only select from bound parameters, so their order does not matter.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { EmbeddedEngine } from '../../../engine/embedded-engine.ts'
import { openTestEngine } from '../../../engine/testing/open-test-engine.ts'
import {
  MAILBOX_HEADER_FUNCTION_STATEMENTS,
  mailboxReferenceIdsSql,
  mailboxReferencesContainSql,
} from './mailbox-headers.ts'

let db: EmbeddedEngine
beforeAll(async () => {
  db = await openTestEngine()
  // The second run meets functions that already exist, which shows that the statements can be
  // repeated.
  for (let run = 0; run < 2; run++) await db.exec(MAILBOX_HEADER_FUNCTION_STATEMENTS.join('\n'))
})
afterAll(() => db.close())

test.each<[string | null, string[]]>([
  [null, []],
  ['', []],
  [' \t\u00a0\u3000\r\n', []],
  ['<a@x> <b@x>', ['<a@x>', '<b@x>']],
  ['see <a@x> there', ['<a@x>']],
  ['<a<b@x>', ['<a<b@x>']],
  ['<>', ['<>']],
  [' a@x\t\r\n b@x\u2003c@x ', ['a@x', 'b@x', 'c@x']],
])('the References header %j names %j', async (header, ids) => {
  const { rows } = await db.query(`SELECT ${mailboxReferenceIdsSql('$1::text')} AS ids`, [header])
  expect(rows).toEqual([{ ids }])
})

test('a mail is found by a message id that its References header names', async () => {
  const contains = mailboxReferencesContainSql('$1::text', '$2::text')
  const { rows } = await db.query(`SELECT ${contains} AS found, ${contains.replaceAll('$2', '$3')} AS other`, [
    '<a@x> <b@x>',
    '<b@x>',
    'b@x',
  ])
  // Ids are compared whole, brackets included, so b@x does not match <b@x>.
  expect(rows).toEqual([{ found: true, other: false }])
})
