import { tokenize, tokenTypes } from 'css-tree/tokenizer'

/** Far beyond any real sheet. Chromium crashes at some thousands, also in an inert document. */
const MAX_NESTING = 50

const CLOSER_OF = new Map([
  [tokenTypes.Function, tokenTypes.RightParenthesis],
  [tokenTypes.LeftParenthesis, tokenTypes.RightParenthesis],
  [tokenTypes.LeftSquareBracket, tokenTypes.RightSquareBracket],
  [tokenTypes.LeftCurlyBracket, tokenTypes.RightCurlyBracket],
])

/** Whether parsing a style sheet could crash the page. */
export function isNestedTooDeeply(css: string): boolean {
  /** A closing bracket of another kind than the innermost open one closes nothing. */
  const closers: number[] = []
  let deepest = 0
  tokenize(css, type => {
    const closer = CLOSER_OF.get(type)
    if (closer !== undefined) deepest = Math.max(deepest, closers.push(closer))
    else if (type === closers.at(-1)) closers.pop()
  })
  return deepest > MAX_NESTING
}
