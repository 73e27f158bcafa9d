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
