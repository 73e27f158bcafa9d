/*
 * Runs PGlite in a worker with its own IndexedDB storage and answers each posted call with rows or
 * an error. The call that opens must be answered first, because it sets the engine that later
 * calls share.
 */
import { PGlite } from '@electric-sql/pglite'
import type { Row } from '../../engine.ts'
import { loadProgram } from '../../storage/program.ts'

export type PlainCall = { open: string } | { sql: string; params: unknown[] } | { script: string }
export type PlainReply = { rows: Row[] } | { error: unknown }

let engine: PGlite

async function answer(call: PlainCall): Promise<Row[]> {
  if ('open' in call) {
    engine = await PGlite.create({ dataDir: `idb://${call.open}`, ...(await loadProgram()) })
    return []
  }
  if ('sql' in call) return (await engine.query<Row>(call.sql, call.params)).rows
  await engine.exec(call.script)
  return []
}

self.addEventListener('message', async ({ data }: MessageEvent<PlainCall>) => {
  // A failure becomes a reply as well, so the page's promise for the call settles.
  const reply: PlainReply = await answer(data).then(
    rows => ({ rows }),
    (error: unknown) => ({ error }),
  )
  self.postMessage(reply)
})
