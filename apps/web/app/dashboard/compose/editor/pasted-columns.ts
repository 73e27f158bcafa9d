import { bodyFrom, CELL_GAP } from '../../mail-body/html-text.ts'
import { isProse, textNodes } from '../../mail-body/text-nodes.ts'
import { LINE_ENDS } from './mail-lines.ts'

/** Words and amounts are columns. The parts of one price, and punctuation with its word, are not. */
const COLUMN_END = /(\p{L}\p{Po}?|[\p{N})%])$/u
const COLUMN_START = /^(?!\s)([^\p{Po}\p{Pe}\n]*?[\p{L}\p{N}]|\p{Sc}\s*\p{N})/u

/** What sets two neighbouring texts apart that the editor would join. */
function separatorOf(before: Text, text: Text, next?: Text): string | Element {
  const range = before.ownerDocument.createRange()
  range.setStartAfter(before)
  range.setEndBefore(text)
  const between = range.cloneContents()
  if (between.querySelector(`${LINE_ENDS}, br`) || text.parentElement!.closest('sup, sub')) return ''
  if (between.querySelector('[style*="display: block"]')) return before.ownerDocument.createElement('br')
  const isColumn =
    COLUMN_END.test(before.data + between.textContent) && COLUMN_START.test(`${text.data}\n${next?.data}`)
  return isColumn ? CELL_GAP : ''
}

/** The outermost element that begins with a text, so that a link or a struck-out price has no gap in it. */
function columnOf(text: ChildNode, before: Text): ChildNode {
  const parent = text.parentElement
  return !parent || parent.contains(before) ? text : columnOf(parent, before)
}

/**
 * Columns that only a page's style sets apart, as in the list of a shop, would run together. A browser copies each as a line of
 * the plain text. Returns null if there are none.
 */
export function separateColumns(html: string, plainText: string): string | null {
  const body = bodyFrom(html)
  const plain = plainText.toLowerCase()
  let isSeparated = false
  const texts = [...textNodes(body)].filter(isProse)
  let end = 0
  for (const [place, text] of texts.entries()) {
    const before = texts[place - 1]
    for (const [index, word] of text.data.toLowerCase().trim().split(/\s+/).entries()) {
      const start = plain.indexOf(word, end)
      if (start === -1) break
      const isLine = /^\s*\n\s*$/.test(plain.slice(end, start))
      const separator = index === 0 && isLine && before && separatorOf(before, text, texts[place + 1])
      if (separator) {
        columnOf(text, before).before(separator)
        isSeparated = true
      }
      end = start + word.length
    }
  }
  return isSeparated ? body.innerHTML : null
}
