import { type Sql, sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import { PLAIN_LETTERS, searchable } from './text-column.ts'

/** SQL of a text in which a name stands in both orders: "Simon Doyle" has "Doyle Simon" and "Doyle, Simon" in it too. */
export const nameInBothOrders = (name: string) => {
  const plain = `replace(${name}, ',', '')`
  return `${plain} || ' ' || ${plain} || ', ' || ${name}`
}
export const CONTACT_NAMES = sqlText(nameInBothOrders('c.full_name'))

/**
 * Whether an ILIKE pattern matches one of the texts of the contact `c`. `few`: the only people who can match, where the
 * search has named them. Only for those are accents left out, since that takes too long for everybody.
 */
export function matchesPeople(texts: Sql, pattern: string, few: readonly string[] | null): Sql {
  const joined = sql`concat_ws(chr(30), ${texts})`
  if (!few) return sql`${joined} ILIKE ${pattern}`
  const lower = sql`lower(${joined} COLLATE pg_c_utf8)`
  const plain = Object.entries(PLAIN_LETTERS).reduce(
    (text, [letter, typed]) => sql`replace(${text}, ${letter}, ${typed})`,
    sql`normalize(regexp_replace(normalize(${lower}, NFD), '[\\u0300-\\u036f]', '', 'g'), NFC)`,
  )
  return sql`c.id = ANY (${few}::uuid[]) AND ${plain} LIKE ${searchable(pattern)}`
}
