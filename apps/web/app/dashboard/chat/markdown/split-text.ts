const ESCAPE = /\\([!-/:-@[-`{-~])/g
/** A line break inside a list item or a quote, with the indentation and markers that the parser drops. */
const LINE_BREAK = /[ \t]*\n[ \t>]*/g

const asParsed = (written: string) => written.replace(LINE_BREAK, '\n').replace(ESCAPE, '$1')

/**
 * Splits the parsed `value` of a markdown text node at an offset into its `written` form. Returns null when neither
 * side can be found in the value, as with a character entity on both.
 */
export function splitText(written: string, value: string, offset: number): { before: string; after: string } | null {
  const before = asParsed(written.slice(0, offset))
  const after = asParsed(written.slice(offset))
  const cutAt = (at: number) => ({ before: value.slice(0, at), after: value.slice(at) })
  if (value.startsWith(before)) return cutAt(before.length)
  return value.endsWith(after) ? cutAt(value.length - after.length) : null
}
