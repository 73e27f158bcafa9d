/*
 * Tests the two stages of formatQuery: the template, which is pure text work, and the finished
 * statement, for which a real database quotes the values. The template cases need no engine; the
 * others share one.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import type { Engine } from '../engine.ts'
import { openTestEngine } from '../testing/open-test-engine.ts'
import { formatQuery } from './format-query.ts'
import { zenqoFormatQueryTemplate } from './format-query-template.ts'

describe('the template of a statement', () => {
  // Each row holds the statement, its expected template and whether a literal contains a
  // backslash. Percent signs are doubled even inside literals, because `format` would otherwise
  // read them as places.
  it.each([
    ["SELECT * FROM t WHERE a = $1 AND b LIKE 'x%'", "SELECT * FROM t WHERE a = %1$L AND b LIKE 'x%%'", false],
    ['SELECT 100 % 7 + $2', 'SELECT 100 %% 7 + %2$L', false],
    [`SELECT '$1', "$1", $1`, `SELECT '$1', "$1", %1$L`, false],
    [`SELECT "a""$1", $1`, `SELECT "a""$1", %1$L`, false],
    ['SELECT $1 -- $2', 'SELECT %1$L -- $2', false],
    ['SELECT $1 -- $2\n, $2', 'SELECT %1$L -- $2\n, %2$L', false],
    ['SELECT /* a /* b */ $1 */ $1', 'SELECT /* a /* b */ $1 */ %1$L', false],
    ["SELECT $fn$ it's $1 $x$ $fn$, $1", "SELECT $fn$ it's $1 $x$ $fn$, %1$L", false],
    ['SELECT $$ $1 $$, $1 $-', 'SELECT $$ $1 $$, %1$L $-', false],
    ['SELECT col$1, $12', 'SELECT col$1, %12$L', false],
    ["SELECT E'\\'$1', $1", "SELECT E'\\'$1', %1$L", true],
    ["SELECT 'it''s', $1", "SELECT 'it''s', %1$L", false],
    ["SELECT 'a\\', $1, 'b'", "SELECT 'a\\', %1$L, 'b'", true],
    ["SELECT e'a' /* on */ '\\'$1', $1", "SELECT e'a' /* on */ '\\'$1', %1$L", true],
    ["SELECT '$1 never closed", "SELECT '$1 never closed", false],
  ])('%s', (sql, query, backslashStrings) => {
    expect(zenqoFormatQueryTemplate(sql, true)).toEqual({ query, backslashStrings })
  })

  it('reads backslashes as the database does when plain literals escape', () => {
    // Here the backslash escapes the second quote, so the first literal runs on to the quote
    // before `b` and takes `$1` in. No parameter is left to replace, and the text stays as it was.
    const sql = "SELECT 'a\\', $1, 'b'"
    expect(zenqoFormatQueryTemplate(sql, false).query).toBe(sql)
  })
})

describe('writing parameters into a statement', () => {
  let engine: Engine
  beforeAll(async () => {
    engine = await openTestEngine()
  })
  afterAll(() => engine.close())

  // In the last row the two readings of the backslash give two templates. They go in as `$1` and
  // `$2`, and the value 'x' moves to `$3`; the database's setting picks the template that is
  // filled.
  it.each([
    ['leaves a statement without parameters alone', 'SELECT 100 % 7', [], 'SELECT 100 % 7'],
    ['quotes by the type', 'SELECT $1::text, $2::int + 1', ["it's", 4], "SELECT 'it''s'::text, '4'::int + 1"],
    ['writes NULL', 'SELECT $1::text', [null], 'SELECT NULL::text'],
    ['escapes backslashes', 'SELECT $1::text', ['a\\b'], "SELECT E'a\\\\b'::text"],
    ['keeps percent signs', "SELECT '%', $1::int[]", [[1, 2]], `SELECT '%', '{1,2}'::int[]`],
    ['picks how plain literals read', "SELECT 'a\\', $1::text", ['x'], "SELECT 'a\\', 'x'::text"],
  ])('%s', async (_, sql, params, text) => {
    expect(await formatQuery(engine, sql, params)).toBe(text)
  })

  // The table is not committed yet when formatQuery needs the type of `id` from it.
  it('sees what its transaction made', async () => {
    const text = await engine.transaction(async transaction => {
      await transaction.exec('CREATE TABLE notes (id int)')
      return formatQuery(engine, 'SELECT * FROM notes WHERE id = $1', [7], transaction)
    })
    expect(text).toBe("SELECT * FROM notes WHERE id = '7'")
  })
})
