import type { Row } from '@zenqo/local-db/engine/engine.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'

/** A table of the mirror, as it is searched. */
export interface Searched<Entry> {
  table: string
  /** SQL of what `read` takes, beside `id`. */
  columns: string
  /** SQL of when a row reads differently though it was not written itself; $2 as in `WRITTEN`. */
  alsoChanged?: string
  /** Null for a row that is never found. Texts are in lower case. */
  read(row: Row): Entry | null
  /** Every text in which a match can be. */
  texts(entry: Entry): string[]
  /** What matches and how well, best first. */
  rules(query: string): readonly Rule<Entry>[]
  /** Which of two equal matches comes first. */
  compare(a: Entry, b: Entry): number
}
export type Rule<Entry> = readonly [score: number, matches: (entry: Entry) => boolean]

export interface Match {
  id: string
  score: number
}

/** SQL of whether a row was written by the transaction $2 or a later one. */
export const WRITTEN = 'xmin::text::bigint >= $2'

interface Item<Entry> {
  id: string
  text: string
  entry: Entry
}

/** Some 1000 rows, so that others get at the database and at the page's thread in between. */
const BLOCKS_A_READ = 32

/**
 * Keeps the searched texts of a table in memory: looking through a hundred thousand rows at each key would take the
 * database too long.
 */
export interface SearchIndex {
  /** Reads what was written since the last time. */
  refresh(): Promise<void>
  find(query: string, limit: number): Match[]
  /** For rows that turn out to be gone: deleted ones are in no later reading. */
  forget(ids: readonly string[]): void
}

export function createSearchIndex<Entry>(
  db: Pick<LocalDb, 'query'>,
  workspaceId: string,
  searched: Searched<Entry>,
): SearchIndex {
  let items = new Map<string, Item<Entry>>()
  /** Every transaction below this number is in the index. */
  let known = 0
  let refreshing: Promise<void> | null = null
  /** The rows that matched the last query. A longer one can only match some of them. */
  let last: { query: string; items: Item<Entry>[] } | null = null

  async function refresh() {
    const { rows } = await db.query<{ next: string }>('SELECT pg_snapshot_xmin(pg_current_snapshot())::text AS next')
    const next = Number(rows[0]?.next)
    if (next === known) return
    // The database lost its last transactions in a crash, and counts anew.
    if (next < known) {
      items = new Map()
      known = 0
    }
    for await (const row of known === 0 ? everyRow() : newerRows()) put(row)
    known = next
    last = null
  }

  const selected = `SELECT id, ${searched.columns} FROM ${searched.table} WHERE workspace_id = $1`

  /** As they lie in storage, which needs no sorting. One that moves meanwhile is written, and read the next time. */
  async function* everyRow() {
    const { rows: sizes } = await db.query<{ blocks: number }>(
      `SELECT (pg_relation_size('${searched.table}') / current_setting('block_size')::int)::int AS blocks`,
    )
    for (let block = 0; block < (sizes[0]?.blocks ?? 0); block += BLOCKS_A_READ) {
      const range = [`(${block},0)`, `(${block + BLOCKS_A_READ},0)`]
      yield* (await db.query(`${selected} AND ctid >= $2::tid AND ctid < $3::tid`, [workspaceId, ...range])).rows
    }
  }

  async function* newerRows() {
    const changed = [WRITTEN, searched.alsoChanged].filter(Boolean).join(' OR ')
    yield* (await db.query(`${selected} AND (${changed})`, [workspaceId, known])).rows
  }

  function put(row: Row) {
    const id = String(row['id'])
    const entry = searched.read(row)
    if (entry) items.set(id, { id, entry, text: searched.texts(entry).join('\n') })
    else items.delete(id)
  }

  return {
    refresh() {
      refreshing ??= refresh().finally(() => {
        refreshing = null
      })
      return refreshing
    },
    find(query, limit) {
      const candidates = last && query.startsWith(last.query) ? last.items : items.values()
      const matching: Item<Entry>[] = []
      for (const item of candidates) if (item.text.includes(query)) matching.push(item)
      last = { query, items: matching }
      return best(matching, searched.rules(query), searched.compare, limit)
    },
    forget(ids) {
      for (const id of ids) items.delete(id)
      last = null
    },
  }
}

function best<Entry>(
  items: readonly Item<Entry>[],
  rules: readonly Rule<Entry>[],
  compare: (a: Entry, b: Entry) => number,
  limit: number,
): Match[] {
  const found: { item: Item<Entry>; score: number }[] = []
  for (const item of items) {
    // Most rows match no better than what is found already, and need no look at the weaker rules.
    const worst = found.length === limit ? found[limit - 1]! : null
    const score = scoreOf(item.entry, rules, worst?.score ?? 0)
    if (score === 0 || (worst?.score === score && compare(item.entry, worst.item.entry) > 0)) continue
    const place = found.findIndex(
      other => score > other.score || (score === other.score && compare(item.entry, other.item.entry) < 0),
    )
    found.splice(place === -1 ? found.length : place, 0, { item, score })
    if (found.length > limit) found.pop()
  }
  return found.map(({ item, score }) => ({ id: item.id, score }))
}

/** 0 when no rule of at least that score holds. */
function scoreOf<Entry>(entry: Entry, rules: readonly Rule<Entry>[], least: number): number {
  for (const rule of rules) {
    if (rule[0] < least) return 0
    if (rule[1](entry)) return rule[0]
  }
  return 0
}
