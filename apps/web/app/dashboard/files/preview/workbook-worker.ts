import { readSheet } from 'read-excel-file/universal'
import { firstCells } from './read-rows.ts'

addEventListener('message', async ({ data }: MessageEvent<Blob>) => {
  // A rejection would not reach the page.
  const rows = await readSheet(data).catch(() => [])
  postMessage(firstCells(rows))
})
