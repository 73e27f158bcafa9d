/** Rows of the mirror that are kept in memory. Their SQL calls the table `searched`. */
export interface KeptRows {
  table: string
  /** SQL of whether a row of the workspace is one of them. Default: all are. */
  where?: string
  /** Other tables that `where` or `shown` read. */
  dependsOn?: readonly string[]
  /** SQL of what a row is shown with, by name. The values come as JSON has them. */
  shown: Readonly<Record<string, string>>
}

/** A table as it is searched. */
export interface Searched extends KeptRows {
  /** A row counts as much as its best match in these. With the strongest first, the others can mostly be left out. */
  texts: readonly SearchedText[]
  /** SQL of further text, which counts nothing. Only `narrow` looks at it. */
  unrankedText?: string
  /** SQL of numbers by which equal matches stand: the highest first, null last. Then the id decides. */
  order: readonly string[]
}

interface SearchedText {
  sql: string
  scores: Scores
  /** `nameWordsSql` of a name. Each word of the query has to begin one of it, in any order. Default: false. */
  isName?: boolean
  /** A match here counts only for a row that has one in another text too. Default: false. */
  onlyRanks?: boolean
}

/** What a match counts, each more than the next. A kind without a score counts as the next one. */
export interface Scores {
  /** The text is the query. */
  whole?: number
  start?: number
  /** A word begins with the query, which has no space in it. */
  word?: number
  within: number
}
