import { bodyFrom, CELL_GAP } from '../../mail-body/html-text.ts'
import { isProse, textNodes } from '../../mail-body/text-nodes.ts'
import { LINE_ENDS } from './mail-lines.ts'

/** Whether two neighbouring texts have nothing between them that the editor would show. */
function areJoined(before: Text, text: Text): boolean {
  const range = before.ownerDocument.createRange()
  range.setStartAfter(before)
  range.setEndBefore(text)
  const between = range.cloneContents()
  return (
    !between.querySelector(`${LINE_ENDS}, br, td, th`) &&
    !/\s/.test(before.data.at(-1) + between.textContent + text.data[0])
  )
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
  const starts: ChildNode[] = []
  let before: Text | null = null
  let end = 0
  for (const text of [...textNodes(body)].filter(isProse)) {
    for (const [index, word] of text.data.toLowerCase().trim().split(/\s+/).entries()) {
      const start = plain.indexOf(word, end)
      if (start === -1) break
      const isLine = /^\s*\n\s*$/.test(plain.slice(end, start))
      if (index === 0 && isLine && before && areJoined(before, text)) starts.push(columnOf(text, before))
      end = start + word.length
    }
    before = text
  }
  for (const column of starts) column.before(CELL_GAP)
  return starts.length > 0 ? body.innerHTML : null
}
