export interface QueryTemplate {
  /** The statement as a format string of the database's `format` function. */
  query: string
  /** Whether a backslash stands in a string literal, so that the setting for plain literals decides how it reads. */
  backslashStrings: boolean
}

const SPACE = /[ \t\n\r\f\v]/y
const LINE_COMMENT = /--[^\n\r]*/y
const STRING_START = /[eE]?'/y
const QUOTED_IDENTIFIER = /"(?:[^"]|"")*(?:"|$)/y
const WORD = /[A-Za-z_\u0080-\uffff][A-Za-z0-9_$\u0080-\uffff]*/y
const PARAMETER = /\$([0-9]+)/y
const DOLLAR_QUOTE = /\$(?:[A-Za-z_\u0080-\uffff][A-Za-z0-9_\u0080-\uffff]*)?\$/y

/**
 * Makes a format string of a statement: parameters become places to fill, and all else stays as it is. Only what the
 * database would read as a parameter counts, not what stands in literals, identifiers, comments or bodies.
 */
export function zenqoFormatQueryTemplate(sql: string, standardStrings: boolean): QueryTemplate {
  let query = ''
  let backslashStrings = false
  // A literal that follows another one, with nothing but space and comments between, is read in the same way.
  let escapesOfLastString: boolean | null = null
  let at = 0

  const match = (token: RegExp) => {
    token.lastIndex = at
    return token.exec(sql)
  }
  const take = (length: number) => {
    query += sql.slice(at, at + length).replaceAll('%', '%%')
    at += length
  }

  while (at < sql.length) {
    const blank = match(SPACE) ?? match(LINE_COMMENT)
    if (blank) {
      take(blank[0].length)
      continue
    }
    if (sql.startsWith('/*', at)) {
      take(blockCommentLength(sql, at))
      continue
    }
    const stringStart = match(STRING_START)
    if (stringStart) {
      const prefixed = stringStart[0].length === 2
      const escapes: boolean = prefixed || (escapesOfLastString ?? !standardStrings)
      const length = stringLength(sql, at, stringStart[0].length, escapes)
      backslashStrings ||= sql.slice(at, at + length).includes('\\')
      escapesOfLastString = escapes
      take(length)
      continue
    }
    escapesOfLastString = null
    const parameter = match(PARAMETER)
    if (parameter) {
      query += `%${parameter[1]}$L`
      at += parameter[0].length
      continue
    }
    const delimiter = match(DOLLAR_QUOTE)?.[0]
    if (delimiter) {
      const end = sql.indexOf(delimiter, at + delimiter.length)
      take(end < 0 ? sql.length - at : end + delimiter.length - at)
      continue
    }
    take((match(QUOTED_IDENTIFIER) ?? match(WORD))?.[0].length ?? 1)
  }
  return { query, backslashStrings }
}

/** Block comments nest. */
function blockCommentLength(sql: string, start: number): number {
  let depth = 0
  let at = start
  while (at < sql.length) {
    const pair = sql.slice(at, at + 2)
    if (pair === '/*') depth++
    else if (pair === '*/') depth--
    at += pair === '/*' || pair === '*/' ? 2 : 1
    if (depth === 0) break
  }
  return Math.min(at, sql.length) - start
}

function stringLength(sql: string, start: number, openingLength: number, escapes: boolean): number {
  let at = start + openingLength
  while (at < sql.length) {
    if (sql[at] === '\\' && escapes) at += 2
    else if (sql.startsWith("''", at)) at += 2
    else if (sql[at++] === "'") break
  }
  return Math.min(at, sql.length) - start
}
