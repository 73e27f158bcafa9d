import { createHash } from 'node:crypto'
import type { Account } from '../access/access.ts'
import type { ServerDatabase } from '../database/server-database.ts'
import { rowMessage } from './messages.ts'
import { behind, positionText } from './position.ts'
import { readChanges } from './read-changes.ts'
import { readSubset } from './read-subset.ts'
import type { ChangesRequest, ShapeRequest, SubsetRequest } from './shape-request.ts'
import { wireTypes } from './wire-types.ts'

/** How long a long poll is held; the client times out after 45 s. */
const HOLD_MS = 40_000

export interface Shapes {
  /** `signal` aborts when the caller disconnects. */
  answer(request: ShapeRequest, account: Account, signal: AbortSignal): Promise<Response>
  /** Voids all positions in a table's changes, as a server does that tidies up: its clients have to read again. */
  forget(table: string): void
}

/** Tables as clients follow them: slices as they are now, and every change from then on. */
export function createShapes({ log, read }: ServerDatabase): Shapes {
  const server = crypto.randomUUID()
  /** By table: the first transaction whose changes still count. */
  const beginnings = new Map<string, number>()
  const beginningOf = (table: string) => beginnings.get(table) ?? 1
  const forget = (table: string) => void beginnings.set(table, log.nextNumber)

  /** Names the changes that a position belongs to. */
  const handleOf = ({ table, columns }: ShapeRequest) =>
    createHash('sha256')
      .update([server, table, beginningOf(table), ...columns].join())
      .digest('hex')
      .slice(0, 20)

  async function answerSubset({ table, columns, subset }: SubsetRequest, account: Account) {
    const { rows, next } = await read(async database => ({
      rows: await readSubset(database, table, columns, subset, account),
      next: String(log.nextNumber),
    }))
    const snapshot_mark = Math.floor(Math.random() * 2 ** 31)
    const metadata = { xmin: next, xmax: next, xip_list: [], snapshot_mark, database_lsn: next }
    // It has no position: the client would take that for its own, and miss what changed up to there.
    return Response.json({ metadata, data: rows.map(row => rowMessage(table, 'insert', row)) })
  }

  async function answerChanges(request: ChangesRequest, account: Account, signal: AbortSignal) {
    const { table, columns, canWait } = request
    const from = request.from === 'now' ? behind(log.nextNumber - 1) : (request.from ?? behind(beginningOf(table) - 1))
    const readOn = () => readChanges(log, table, columns, account, from)
    // Not `AbortSignal.timeout`: as a part of another signal it can be collected as garbage, and never fire.
    const timeUp = new AbortController()
    const timer = setTimeout(() => timeUp.abort(), HOLD_MS)
    const holding = canWait ? AbortSignal.any([signal, timeUp.signal]) : AbortSignal.abort()
    let found = readOn()
    while (found.isUpToDate && found.messages.length === 0 && !holding.aborted) {
      await log.waitForChange(table, holding)
      found = readOn()
    }
    clearTimeout(timer)
    const upToDate = { headers: { control: 'up-to-date', global_last_seen_lsn: String(log.nextNumber) } }
    return Response.json(found.isUpToDate ? [...found.messages, upToDate] : found.messages, {
      headers: {
        'electric-handle': handleOf(request),
        'electric-offset': positionText(found.position),
        'electric-cursor': String(Math.floor(Date.now() / HOLD_MS)),
        ...(found.isUpToDate && { 'electric-up-to-date': '' }),
      },
    })
  }

  return {
    forget,
    async answer(request, account, signal) {
      const { table, columns, handle } = request
      const position = request.kind === 'changes' && request.from !== 'now' ? request.from : null
      // A client can have learned of the new handle and still be at its old position.
      if (position && position.number < beginningOf(table) - 1) forget(table)
      if (handle !== null && handle !== handleOf(request)) {
        const body = [{ headers: { control: 'must-refetch' } }]
        return Response.json(body, { status: 409, headers: { 'electric-handle': handleOf(request) } })
      }
      const response =
        request.kind === 'subset' ? await answerSubset(request, account) : await answerChanges(request, account, signal)
      response.headers.set('electric-schema', JSON.stringify(wireTypes(table, columns)))
      return response
    },
  }
}
