const PREVIEW_ROWS = 20
/** With the header. */
const MAX_ROWS = PREVIEW_ROWS + 1

const hasText = (row: readonly string[]) => row.some(cell => cell !== '')

/** Reads comma- or tab-separated text up to `limit` rows. Empty rows are skipped, and don't count. */
export function parseDelimited(text: string, delimiter: string, limit = MAX_ROWS): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let cell = ''
  let isQuoted = false

  function endCell() {
    row.push(cell)
    cell = ''
  }
  function endRow() {
    endCell()
    if (hasText(row)) rows.push(row)
    row = []
  }

  for (let at = text.startsWith('\uFEFF') ? 1 : 0; at < text.length && rows.length < limit; at += 1) {
    const char = text[at]!
    if (isQuoted) {
      if (char !== '"') cell += char
      else if (text[at + 1] === '"') cell += text[++at]
      else isQuoted = false
    } else if (char === '"' && cell === '') isQuoted = true
    else if (char === delimiter) endCell()
    else if (char === '\n' || char === '\r') endRow()
    else cell += char
  }
  endRow()
  return rows
}

export function cellText(value: unknown): string {
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? '' : value.toISOString().slice(0, 10)
  return ['string', 'number', 'boolean'].includes(typeof value) ? String(value) : ''
}

/** The first rows of a workbook's first sheet. */
export async function readWorkbook(content: Blob): Promise<string[][]> {
  const { readSheet } = await import('read-excel-file/universal')
  const rows = await readSheet(content)
  return rows
    .slice(0, MAX_ROWS)
    .map(row => row.map(cellText))
    .filter(hasText)
}
