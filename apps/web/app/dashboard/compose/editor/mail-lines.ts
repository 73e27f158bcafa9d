import { DOMSerializer, type Node as DocumentNode } from '@tiptap/pm/model'
import { BLOCK_TAGS, bodyFrom, escapeHtml } from '../../mail-body/html-text.ts'
import { tablesToLines } from './table-lines.ts'

/** As in the editor. Mail programs would set every line apart like a paragraph, and join columns of spaces. */
const LINE_STYLE = 'margin:0.5em 0;white-space:pre-wrap'
const INNER_LINE_STYLE = 'margin:0;white-space:pre-wrap'
export const LINE_ENDS = `${BLOCK_TAGS}, ul, ol, hr, td, th, body`
/** The editor's blocks that can hold no other one. */
const TEXT_BLOCKS = 'p, h1, h2, h3, pre'

/** Plain text as HTML for the editor, each line by itself. */
export const textToLines = (text: string): string =>
  text
    .split(/\r?\n/)
    .map(line => `<p style="${LINE_STYLE}">${escapeHtml(line) || '<br>'}</p>`)
    .join('')

const lastLeaf = (node: Node): Node => (node.lastChild ? lastLeaf(node.lastChild) : node)

/** The editor's text as it is stored and sent, so that a mail program shows the lines that the user saw. */
export function mailHtml({ type, content }: DocumentNode): string {
  const body = bodyFrom('')
  const document = body.ownerDocument
  DOMSerializer.fromSchema(type.schema).serializeFragment(content, { document }, body)
  for (const line of body.querySelectorAll('p, h1, h2, h3')) {
    const last = lastLeaf(line)
    const isEmpty = last === line
    // An empty block has no height, and the last break of a block shows no line of its own.
    if (isEmpty || last.nodeName === 'BR') line.append(document.createElement('br'))
    if (line.localName === 'p') line.setAttribute('style', line.parentNode === body ? LINE_STYLE : INNER_LINE_STYLE)
  }
  return body.innerHTML
}

const isBlock = (node: Node) => node instanceof Element && node.matches(LINE_ENDS)
const isInvisible = (node: Node): boolean =>
  node instanceof Element
    ? !node.matches('br, img') && [...node.childNodes].every(isInvisible)
    : node instanceof Comment || /^[ \t\r\n]*$/.test(node.textContent ?? '')

/** Whether anything stands before or after a node in its line. */
function hasBeside(node: Node, side: 'previousSibling' | 'nextSibling'): boolean {
  for (let at = node; ;) {
    const sibling = at[side]
    const next = sibling ?? at.parentNode
    // Google Docs puts whole paragraphs into a `b`.
    if (!next || isBlock(next) || (sibling instanceof Element && sibling.querySelector(LINE_ENDS))) return false
    if (sibling && !isInvisible(sibling)) return true
    at = next
  }
}

/** HTML of any program for the editor, which has no tables, and shows a line after every break. */
export function editableHtml(html: string): string {
  if (!/<(table|br)\b/i.test(html)) return html
  const body = bodyFrom(html)
  for (const lineBreak of body.querySelectorAll('br')) {
    if (hasBeside(lineBreak, 'nextSibling')) continue
    if (hasBeside(lineBreak, 'previousSibling') || lineBreak.closest(TEXT_BLOCKS)) lineBreak.remove()
    else lineBreak.replaceWith(body.ownerDocument.createElement('p'))
  }
  tablesToLines(body)
  return body.innerHTML
}
