/*
 * Measures what the desktop host adds to calls, to event streams and to the memory that an export
 * takes. Each measurement starts a small local server with one `Answer`, opens the application
 * against it through `withApplication`, and drives `zenqoDesktop` from within the page. The
 * application and the server are stopped afterwards, whether or not the measuring succeeds.
 */
import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'
import { openApplication } from '../../tools/open-application.mjs'
import type { Measurement } from '../measurement.ts'
import { median } from '../percentile.ts'

const CALLS = 200
const PIECES = 100
const KILOBYTE = 'x'.repeat(1024)

const measurements: Measurement[] = [
  {
    // By how much the way through the host makes a call longer.
    name: 'call-through-the-host',
    unit: 'ms',
    limit: 3,
    measure: () =>
      withApplication(answerKilobyte, async ({ page }, server) => {
        const proxied = await page.evaluate(async calls => {
          const times = []
          for (let call = 0; call < calls; call++) {
            const startedAt = performance.now()
            await zenqoDesktop!.apiRequest({ path: '/api/kilobyte' })
            times.push(performance.now() - startedAt)
          }
          return times
        }, CALLS)
        // The difference of two medians: 4.0 ms through the host and 1.5 ms directly give 2.5 ms.
        return median(proxied) - median(await timeDirectCalls(`${server}/api/kilobyte`))
      }),
  },
  {
    name: 'event-stream-piece',
    unit: 'ms',
    limit: 5,
    measure: () =>
      withApplication(sendTimes, async ({ page }) => {
        const delays = await page.evaluate(
          () =>
            new Promise<number[]>(resolve => {
              const delays: number[] = []
              void zenqoDesktop!.apiStreamStart('times', { path: '/api/chat' }, event => {
                // The first event that isn't a chunk ends the wait, and the delays collected by
                // then are the result.
                if (event.type !== 'chunk') return resolve(delays)
                // The page and the server are different processes, each with its own zero for
                // `performance.now()`. Adding the time origin makes their moments comparable.
                const receivedAt = performance.timeOrigin + performance.now()
                // One chunk may hold several pieces, each ending in a line break. The filter drops
                // the empty text after the last one, which would otherwise count as a piece sent
                // at 0.
                const pieces = new TextDecoder().decode(event.chunk).split('\n')
                delays.push(...pieces.filter(Boolean).map(sentAt => receivedAt - Number(sentAt)))
              })
            }),
        )
        return median(delays)
      }),
  },
  {
    // By how much an export of 1 GB throws the host's peak above that of 1 MB.
    name: 'export-memory',
    unit: 'MB',
    limit: 64,
    measure: () =>
      withApplication(sendExport, async ({ page, system, child }) => {
        const folder = mkdtempSync(join(tmpdir(), 'zenqo-bench-'))
        try {
          await system.chooseFile(join(folder, 'export.jsonl'))
          const peakOf = async (megabytes: number) => {
            // Not awaited yet, since the memory has to be sampled while the export runs.
            const saving = page.evaluate(request => zenqoDesktop!.startAccountExport(request), {
              requestId: ID,
              userId: ID,
              workspaceId: ID,
              bearer: String(megabytes),
            })
            const peak = await peakMemory(child.pid!, saving)
            const result = await saving
            // An export that broke off early would need little memory and give a figure that looks
            // good.
            if (result.kind !== 'saved') throw new Error(`The export of ${megabytes} MB ended as ${result.kind}`)
            return peak
          }
          // The small one goes first, because a process may hold on to memory that a large export
          // once took.
          const small = await peakOf(1)
          return (await peakOf(1000)) - small
        } finally {
          rmSync(folder, { recursive: true })
        }
      }),
  },
]
export default measurements

type Application = Awaited<ReturnType<typeof openApplication>>
/**
 * Called for every request to the server; none of the answers here looks at the path.
 */
type Answer = (request: IncomingMessage, response: ServerResponse) => unknown

async function withApplication(answer: Answer, measure: (application: Application, server: string) => Promise<number>) {
  // Port 0 lets the system pick a free one, which can be read only once the server listens.
  const server = createServer(answer).listen(0, '127.0.0.1')
  await once(server, 'listening')
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const application = await openApplication({ server: origin })
  try {
    await application.page.waitForFunction(() => zenqoDesktop)
    await application.page.waitForLoadState()
    return await measure(application, origin)
  } finally {
    await application.stop()
    // `close` alone would leave connections that are still in use open, such as an unfinished
    // stream.
    server.close().closeAllConnections()
  }
}

const answerKilobyte: Answer = (_, response) => response.end(KILOBYTE)

/** From another process than the server's, and each on a connection of its own, as the host calls. */
async function timeDirectCalls(url: string): Promise<number[]> {
  const program = `
    import { once } from 'node:events'
    import { request } from 'node:http'
    const times = []
    for (let call = 0; call < ${CALLS}; call++) {
      const startedAt = performance.now()
      const [response] = await once(request('${url}', { agent: false }).end(), 'response')
      await response.toArray()
      times.push(performance.now() - startedAt)
    }
    console.log(JSON.stringify(times))`
  const { stdout } = await promisify(execFile)(process.execPath, ['--input-type=module', '--eval', program])
  return JSON.parse(stdout) as number[]
}

/** Each piece is the moment at which it leaves. */
const sendTimes: Answer = async (_, response) => {
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  for (let piece = 0; piece < PIECES; piece++) {
    response.write(`${performance.timeOrigin + performance.now()}\n`)
    // The pause keeps the pieces apart: 100 of them take at least about 2 s.
    await wait(20)
  }
  response.end()
}

const ID = '7d1f0d6e-0000-4000-8000-000000000001'

/** The bearer token says how many megabytes are asked for. */
const sendExport: Answer = async ({ headers }, response) => {
  const megabytes = Number(headers.authorization?.replace('Bearer ', ''))
  // The empty record is 11 characters long, so 988 times 'x' makes 999, and the line break makes
  // 1000 bytes. A thousand records are then exactly one megabyte of 1,000,000 bytes.
  const record = `${JSON.stringify({ text: 'x'.repeat(999 - '{"text":""}'.length) })}\n`
  const records = megabytes * 1000
  const manifest = {
    kind: 'manifest',
    format: 'zenqo.account-export',
    version: 1,
    exportId: ID,
    userId: ID,
    requestWorkspaceId: ID,
    createdAt: new Date().toISOString(),
    scope: 'owned-data-in-current-memberships',
    account: { email: null, provider: null },
    collections: [{ name: 'notes', fields: ['text'] }],
    excluded: [],
  }
  // Makes each megabyte only when it is asked for, so that this process never holds the whole
  // export.
  function* lines() {
    yield `${JSON.stringify(manifest)}\n`
    for (let megabyte = 0; megabyte < megabytes; megabyte++) yield record.repeat(1000)
    yield `${JSON.stringify({ kind: 'complete', exportId: ID, totalRecords: records, counts: { notes: records } })}\n`
  }
  response.writeHead(200, { 'content-type': 'application/x-ndjson' })
  // The mark of 1 lets the stream read ahead by a single item. An error, such as a connection
  // closed before the end, is dropped here; the caller learns from the export's result how it
  // ended.
  await pipeline(Readable.from(lines(), { highWaterMark: 1 }), response).catch(() => {})
}

/** In megabytes, for as long as the work takes. */
async function peakMemory(processId: number, work: Promise<unknown>) {
  // Becomes true on failure as well, so that sampling stops either way. The error itself reaches
  // whoever awaits the work.
  const ended = work.then(
    () => true,
    () => true,
  )
  let peak = 0
  do {
    const { stdout } = await promisify(execFile)('ps', ['-o', 'rss=', '-p', String(processId)])
    // `ps` reports kilobytes, and only for this one process, not for its children.
    peak = Math.max(peak, Number(stdout) / 1024)
  } while (!(await Promise.race([ended, wait(10, false)])))
  return peak
}
