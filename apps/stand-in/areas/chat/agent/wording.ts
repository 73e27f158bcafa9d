/** An answer lists this many rows at most, and gives the true total. */
export const MAX_ROWS = 10

/** Keeps a row's or the user's text from being read as markdown. */
export const plain = (text: string) => text.replace(/\s+/g, ' ').replace(/[\\`*_[\]<>~|]/g, '\\$&')

export const counted = (count: number, one: string, many = `${one}s`) =>
  `${count.toLocaleString('en')} ${count === 1 ? one : many}`

export const bullets = (lines: readonly string[]) => lines.map(line => `- ${line}`).join('\n')

/** A lead such as "You know 14 people" and the first rows; it says so when there are more. */
export const listing = (lead: string, lines: readonly string[], total: number) =>
  `${lead}${total > lines.length ? `. Here are the first ${lines.length}` : ''}:\n\n${bullets(lines)}`

export const joined = (items: readonly string[], type: 'conjunction' | 'disjunction' = 'conjunction') =>
  new Intl.ListFormat('en-GB', { type }).format(items)

export const capitalised = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

/** Splits the rows of a query with `count(*) OVER () AS total` from that total. */
export const withTotal = <Row extends { total: number }>(rows: Row[]) => ({
  rows: rows.map(({ total: _total, ...row }) => row),
  total: rows[0]?.total ?? 0,
})
