interface Token {
  value: string
  /** The position just past the token. */
  end: number
}

const CONTROL_ESCAPES: Record<string, string> = { b: '\b', f: '\f', n: '\n', r: '\r', t: '\t', v: '\v' }
const NUMERIC_ESCAPE = /x([\da-fA-F]{2})|u([\da-fA-F]{4})|u\{([\da-fA-F]{1,32})\}|(0)(?!\d)/y
const LINE_CONTINUATION = /\r\n?|[\n\u2028\u2029]/y
const MAX_CODE_POINT = 0x10ffff

/** Decodes the JavaScript string literal that opens at `start`, without evaluating it. Null when it is malformed. */
export function readJsStringLiteral(source: string, start: number): Token | null {
  const quote = source[start]
  if (quote !== '"' && quote !== "'") return null
  let value = ''
  let runStart = start + 1
  for (let index = runStart; index < source.length;) {
    const character = source[index]
    if (character === quote) return { value: value + source.slice(runStart, index), end: index + 1 }
    if (character === '\n' || character === '\r') return null
    if (character !== '\\') {
      index += 1
      continue
    }
    const escape = readEscape(source, index + 1)
    if (!escape) return null
    value += source.slice(runStart, index) + escape.value
    index = runStart = escape.end
  }
  return null
}

/** `start` is the position after the backslash. */
function readEscape(source: string, start: number): Token | null {
  const character = source[start]
  if (character === undefined) return null
  if (/[xu\d]/.test(character)) {
    const match = matchAt(NUMERIC_ESCAPE, source, start)
    if (!match) return null
    const codePoint = Number.parseInt(match.slice(1).join(''), 16)
    return codePoint <= MAX_CODE_POINT ? { value: String.fromCodePoint(codePoint), end: start + match[0].length } : null
  }
  const continuation = matchAt(LINE_CONTINUATION, source, start)
  if (continuation) return { value: '', end: start + continuation[0].length }
  return { value: CONTROL_ESCAPES[character] ?? character, end: start + 1 }
}

/** Runs a sticky pattern at exactly this position. */
export function matchAt(pattern: RegExp, source: string, position: number): RegExpExecArray | null {
  pattern.lastIndex = position
  return pattern.exec(source)
}
