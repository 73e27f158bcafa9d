import type { Node } from '@tiptap/pm/model'

/** An emoji of another program can be an image with the emoji as its text. */
const leafText = ({ type, attrs }: Node): string => (type.name === 'hardBreak' ? '\n' : (attrs['alt'] ?? ''))

function markOf({ type, attrs }: Node, index: number): string {
  if (type.name === 'orderedList') return `${attrs['start'] + index}. `
  return type.name === 'bulletList' ? '- ' : ''
}

const linesOf = (node: Node): string =>
  node.isTextblock
    ? node.textBetween(0, node.content.size, '\n', leafText)
    : node.children.map((child, index) => markOf(node, index) + linesOf(child)).join('\n')

/** The text with one line a block, and the numbers and dashes of its lists. */
export const docProseText = (document: Node): string => linesOf(document).trim()
