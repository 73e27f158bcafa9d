// The package's main entry also bundles its lexer data; these entry points don't, but come without types.
declare module 'css-tree/parser' {
  export { parse as default } from 'css-tree'
}
declare module 'css-tree/generator' {
  export { generate as default } from 'css-tree'
}
declare module 'css-tree/walker' {
  import type { find, walk } from 'css-tree'
  const walker: typeof walk & { find: typeof find }
  export default walker
}
declare module 'css-tree/tokenizer' {
  export { tokenize, tokenTypes } from 'css-tree'
  /** Takes an escape without its backslash. */
  export function decodeEscaped(escaped: string): string
}
