/*
 * Checks that nested pieces compile to one text with running parameter numbers, and that the row
 * type follows the chosen columns.
 */
import { expect, expectTypeOf, test } from 'vitest'
import { columnsOf, compileSql, sql, type SelectedRow } from './sql.ts'
import { defineTable, text, uuid } from './table-declaration.ts'

test('nested pieces are numbered in order, and values never enter the text', () => {
  const columns = columnsOf(defineTable('pets', { id: uuid({ primaryKey: true }), name: text() }), ['id', 'name'], 'p')
  const filter = sql`name = ${"'; DROP TABLE pets"} AND id = ANY (${['a']})`
  // The column list carries no values, so `true` is $1 and the filter's two values come before the
  // limit.
  expect(compileSql(sql`SELECT ${columns} FROM pets p WHERE ${true} AND ${filter} LIMIT ${5}`)).toEqual({
    sql: 'SELECT "p"."id", "p"."name" FROM pets p WHERE $1 AND name = $2 AND id = ANY ($3) LIMIT $4',
    params: [true, "'; DROP TABLE pets", ['a'], 5],
  })
  expectTypeOf<SelectedRow<typeof columns>>().toEqualTypeOf<{ id: string; name: string | null }>()
})
