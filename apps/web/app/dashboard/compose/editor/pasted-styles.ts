import { textNodes } from '../../mail-body/text-nodes.ts'
import { LINE_ENDS } from './mail-lines.ts'

const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹'
const LOWERED = '₀₁₂₃₄₅₆₇₈₉'
const DIGITS: Partial<Record<string, string>> = { sup: RAISED, super: RAISED, sub: LOWERED }

const isHidden = ({ style }: HTMLElement) => style.display === 'none'

/** Cells of a hidden column have no style of their own. */
function removeHiddenColumns(table: HTMLTableElement) {
  const columns = [...table.querySelectorAll<HTMLTableColElement>(':scope > colgroup > col')]
  const hidden = columns.flatMap(column => Array<boolean>(column.span).fill(isHidden(column)))
  for (const row of table.rows) {
    let end = 0
    const cells = [...row.cells].filter(({ colSpan }) => {
      const own = hidden.slice(end, (end += colSpan))
      return own.length > 0 && own.every(Boolean)
    })
    for (const cell of cells) cell.remove()
  }
}

/** Some spreadsheets copy hidden cells too, such as purchase prices. */
export function removeHidden(body: HTMLElement): void {
  // A cell of several rows would shift the columns of those below.
  for (const table of body.querySelectorAll<HTMLTableElement>('table:not(:has([rowspan]))')) removeHiddenColumns(table)
  for (const element of body.querySelectorAll<HTMLElement>('[style*="display"]'))
    if (isHidden(element)) element.remove()
}

/** What some programs copy as an empty line has a space in it, which would stand before the first word there. */
export function emptyLines(body: HTMLElement): void {
  for (const line of body.querySelectorAll('p, div'))
    if (line.textContent === '\u00a0' && !line.querySelector('img')) line.innerHTML = '<br>'
}

/** The editor would take the medium weight of a whole page for bold. */
export function thinMedium(body: HTMLElement): void {
  for (const { style } of body.querySelectorAll<HTMLElement>('[style*="font-weight"]'))
    if (style.fontWeight === '500') style.fontWeight = '400'
}

function wrapWords(element: Element, tag: string) {
  const words = element.ownerDocument.createElement(tag)
  words.append(...element.childNodes)
  element.append(words)
}

/** The editor doesn't know every style for a struck-out price, and none of a cell. */
export function markWords(body: HTMLElement): void {
  for (const element of body.querySelectorAll<HTMLElement>(`[style]:not(:has(${LINE_ENDS}))`)) {
    const { textDecorationLine, fontWeight } = element.style
    if (textDecorationLine.includes('line-through')) wrapWords(element, 's')
    if (element.matches('td, th') && (fontWeight === 'bold' || Number(fontWeight) > 500)) wrapWords(element, 'b')
  }
}

/** The editor has no raised text, and would join a footnote or the cents to the price before them. */
export function raiseDigits(body: HTMLElement): void {
  for (const small of body.querySelectorAll<HTMLElement>('sup, sub, span[style*="vertical-align"]')) {
    const digits = DIGITS[small.localName] ?? DIGITS[small.style.verticalAlign]
    if (!digits || !/^\s*\d/.test(small.textContent)) continue
    for (const text of textNodes(small)) text.data = text.data.replace(/\d/g, digit => digits[Number(digit)]!)
  }
}
