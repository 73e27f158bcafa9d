import type { Engine, StatementRunner } from '../engine.ts'
import { zenqoFormatQueryTemplate } from './format-query-template.ts'

const TEXT_TYPE = 25

/**
 * Writes a statement's parameters into its text, for the places that take no parameters, such as a view. The database
 * itself quotes each value. With a transaction the text is made in it.
 */
export async function formatQuery(
  engine: Pick<Engine, 'query' | 'describeParameters'>,
  sql: string,
  params?: readonly unknown[] | null,
  transaction?: Pick<StatementRunner, 'query'>,
): Promise<string> {
  if (!params?.length) return sql
  const typeIds = await engine.describeParameters(sql)
  const template = zenqoFormatQueryTemplate(sql, true)
  const variants = [template.query]
  if (template.backslashStrings) variants.push(zenqoFormatQueryTemplate(sql, false).query)
  const format =
    variants.length === 1
      ? '$1'
      : "CASE WHEN pg_catalog.current_setting('standard_conforming_strings') = 'on' THEN $1 ELSE $2 END"
  const places = params.map((_, i) => `$${variants.length + 1 + i}`).join(', ')
  const { rows } = await (transaction ?? engine).query<{ query: string }>(
    `SELECT pg_catalog.format(${format}, ${places}) AS query`,
    [...variants, ...params],
    { paramTypes: [...variants.map(() => TEXT_TYPE), ...typeIds] },
  )
  return rows[0]!.query
}
