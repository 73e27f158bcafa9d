/*
 * Builds converters for array types from those of their elements and adds them to the given maps
 * in place, keyed by type id.
 */
import { types } from '@electric-sql/pglite'
import type { StatementRunner } from '../engine.ts'
import type { Backend } from './run-statements.ts'

/** Teaches the backend's conversions the array type of every type in the catalog. */
export async function readArrayTypes(
  { parsers, serializers }: Pick<Backend, 'parsers' | 'serializers'>,
  statements: StatementRunner,
): Promise<void> {
  const { rows } = await statements.query<{ element: number; array: number }>(
    'SELECT oid AS element, typarray AS array FROM pg_catalog.pg_type WHERE typarray <> 0',
  )
  for (const { element, array } of rows) {
    // Elements without a converter are handled as plain strings. The lookup happens now, so an
    // element converter that is replaced later does not reach its array type.
    const parse = parsers[element] ?? String
    const serialize = serializers[element] ?? String
    parsers[array] = text => types.arrayParser(text, parse, array)
    serializers[array] = value => types.arraySerializer(value, serialize, array)
  }
}
