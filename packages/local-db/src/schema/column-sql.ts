import { quoteIdentifier } from '../engine/statements/quote-identifier.ts'
import type { ColumnDeclaration, ColumnType, EnumType } from './table-declaration.ts'

export const quoteLiteral = (text: string) => `'${text.replaceAll("'", "''")}'`

export function typeSql(type: ColumnType): string {
  switch (type.kind) {
    case 'varchar':
    case 'char':
      return type.length === undefined ? type.kind : `${type.kind}(${type.length})`
    case 'numeric':
      return type.precision === undefined || type.scale === undefined
        ? 'numeric'
        : `numeric(${type.precision},${type.scale})`
    case 'timestamp': {
      const precision = type.precision === undefined ? '' : `(${type.precision})`
      return `timestamp${precision}${type.withTimeZone ? ' with time zone' : ''}`
    }
    case 'enum':
      return quoteIdentifier(type.enum.name)
    case 'array':
      return `${typeSql(type.element)}[]`
    case 'vector1536':
      return 'vector(1536)'
    default:
      return type.kind
  }
}

/** Undefined when the column has no default, or one without a SQL form. */
export function defaultSql(column: ColumnDeclaration): string | undefined {
  const value = column.default
  if (value === undefined) return undefined
  if (typeof value === 'string') return quoteLiteral(value)
  if (typeof value === 'boolean') return value ? 'TRUE' : 'FALSE'
  if (typeof value === 'number') return String(value)
  if ('sql' in value) return value.sql.trim() || undefined
  const { kind } = column.type
  return kind === 'json' || kind === 'jsonb' ? `${quoteLiteral(JSON.stringify(value.json))}::${kind}` : undefined
}

export const enumOfType = (type: ColumnType): EnumType | undefined =>
  type.kind === 'enum' ? type.enum : type.kind === 'array' ? enumOfType(type.element) : undefined

/** Does nothing when the type exists. */
export const createEnumSql = ({ name, values }: EnumType) =>
  `DO $$ BEGIN
  CREATE TYPE ${quoteIdentifier(name)} AS ENUM (${values.map(quoteLiteral).join(', ')});
EXCEPTION WHEN duplicate_object THEN NULL;
END $$;`
