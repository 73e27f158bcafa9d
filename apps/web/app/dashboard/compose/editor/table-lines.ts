import { CELL_GAP } from '../../mail-body/html-text.ts'

const BLOCKS = 'p, div, ul, ol, blockquote, pre, hr, h1, h2, h3, h4, h5, h6'

/** The element with a cell's text, if that is one paragraph at most. */
function textOf(cell: Element): Element | null {
  const [only, other] = cell.children
  if (only?.matches('p, div') && !other && only.textContent.trim() === cell.textContent.trim()) return textOf(only)
  return cell.querySelector(BLOCKS) ? null : cell
}

function lineOf(row: HTMLTableRowElement): Element {
  const cells = [...row.cells]
  const texts = cells.flatMap(cell => textOf(cell) ?? [])
  // The next cell would stand beside the last of several lines.
  const isLine = texts.length === cells.length && !texts.slice(0, -1).some(text => text.querySelector('br'))
  const line = row.ownerDocument.createElement(isLine ? 'p' : 'div')
  if (isLine) line.append(...texts.flatMap((text, index) => [index > 0 ? CELL_GAP : '', ...text.childNodes]))
  // A layout rather than data: each cell keeps its paragraphs.
  else for (const cell of cells) line.appendChild(row.ownerDocument.createElement('div')).append(...cell.childNodes)
  return line
}

/** The editor has no tables and would join their cells, so each row becomes a line. */
export function tablesToLines(body: HTMLElement): void {
  // From the end, so that an inner table is done before the cell that holds it.
  for (const table of [...body.querySelectorAll('table')].toReversed()) {
    const lines = body.ownerDocument.createElement('div')
    lines.append(...(table.caption?.childNodes ?? []), ...[...table.rows].map(lineOf))
    table.replaceWith(lines)
  }
}
