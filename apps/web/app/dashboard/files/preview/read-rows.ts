const PREVIEW_ROWS = 20
/** With the header. */
const MAX_ROWS = PREVIEW_ROWS + 1

const MAX_COLUMNS = 100
const MAX_CELL_LENGTH = 1000
/** Stray formatting far from the data makes a sheet of billions of cells, which would use up the memory. */
const WORKBOOK_TIMEOUT_MS = 5000

const hasText = (row: readonly string[]) => row.some(cell => cell !== '')

/** Reads comma- or tab-separated text up to `limit` rows. Empty rows are skipped, and don't count. */
export function parseDelimited(text: string, delimiter: string, limit = MAX_ROWS): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let cell = ''
  let isQuoted = false

  /** After a quote that is never closed, the whole rest is one cell. Gathering it would freeze the page for seconds. */
  function addToCell(char: string) {
    if (cell.length < MAX_CELL_LENGTH) cell += char
  }
  function endCell() {
    if (row.length < MAX_COLUMNS) row.push(cell)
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
      if (char !== '"') addToCell(char)
      else if (text[at + 1] === '"') addToCell(text[++at]!)
      else isQuoted = false
    } else if (char === '"' && cell === '') isQuoted = true
    else if (char === delimiter) endCell()
    else if (char === '\n' || char === '\r') endRow()
    else addToCell(char)
  }
  endRow()
  return rows
}

export function cellText(value: unknown): string {
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? '' : value.toISOString().slice(0, 10)
  return ['string', 'number', 'boolean'].includes(typeof value) ? String(value).slice(0, MAX_CELL_LENGTH) : ''
}

/** The first cells of a sheet, as text. */
export const firstCells = (rows: readonly (readonly unknown[])[]): string[][] =>
  rows
    .slice(0, MAX_ROWS)
    .map(row => row.slice(0, MAX_COLUMNS).map(cellText))
    .filter(hasText)

/** The first rows of a workbook's first sheet. */
export function readWorkbook(content: Blob, signal: AbortSignal): Promise<string[][]> {
  const worker = new Worker(new URL('./workbook-worker.ts', import.meta.url), { type: 'module' })
  const ending = AbortSignal.any([signal, AbortSignal.timeout(WORKBOOK_TIMEOUT_MS)])
  const rows = new Promise<string[][]>((resolve, reject) => {
    worker.addEventListener('message', ({ data }: MessageEvent<string[][]>) => resolve(data))
    worker.addEventListener('error', ({ message }) => reject(new Error(message)))
    ending.addEventListener('abort', () => reject(ending.reason))
  })
  worker.postMessage(content)
  return rows.finally(() => worker.terminate())
}
