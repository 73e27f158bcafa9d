import { textNodes } from '../../mail-body/text-nodes.ts'

const BLOCKS = 'li, ul, ol, blockquote, p, div, h1, h2, h3, h4, h5, h6'

/**
 * A triple click marks a line up to the start of the next one, which the browser copies as an empty block. Returns whether
 * there was one.
 */
export function dropNextLine(body: HTMLElement): boolean {
  const lastText = [...textNodes(body)].findLast(({ data }) => data.trim())
  let isDropped = false
  for (const block of [...body.querySelectorAll(BLOCKS)].toReversed()) {
    const isBehind = lastText && lastText.compareDocumentPosition(block) & Node.DOCUMENT_POSITION_FOLLOWING
    const isBlank = block.querySelector('br') && block.parentElement === body
    if (!isBehind || block.querySelector(isBlank ? 'img, hr' : 'img, hr, br')) break
    block.remove()
    isDropped = true
  }
  return isDropped
}

/** Of a single point the browser copies no number, and it would begin a list. */
export function freePoint(body: HTMLElement): void {
  const [point, other] = body.querySelectorAll('li')
  if (point && !other && point.textContent.trim() === body.textContent.trim()) body.replaceChildren(...point.childNodes)
}
