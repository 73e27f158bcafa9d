import { isChangeMessage, isControlMessage, type Message, ShapeStream } from '@electric-sql/client'
import type { Stop } from '@zenqo/contracts/time.ts'
import { createExclusiveSection } from '../../engine/exclusive-section.ts'
import type { RowChange } from '../rows/row-change.ts'
import { type SnapshotMetadata, snapshotMetadataSchema } from '../rows/snapshot-barriers.ts'
import type { AcquisitionSubset } from '../slices/acquisition.ts'
import type { StreamPosition } from './progress.ts'

/** What has changed since the last batch. */
export interface ChangeBatch {
  changes: RowChange[]
  /** Behind the last of them. */
  position: StreamPosition
  /** How far the server's log was, as decimal text, when this was all; null while there is more. */
  upToDateAt: string | null
}

/** The rows of a slice at one moment. */
export interface SubsetPage {
  rows: RowChange[]
  metadata: SnapshotMetadata
}

export interface TableStreamOptions {
  /** With the columns to deliver. */
  url: string
  /** Null: from now on. */
  position: StreamPosition | null
  request: (url: string, init: RequestInit) => Promise<Response>
  /** The next batch comes once it has resolved. It must not fail. */
  onBatch: (batch: ChangeBatch) => Promise<void>
  /** The server doesn't know the position any more. */
  onLost: () => void
  onError: (error: Error) => void
  /** Ends the stream, and what is being read. */
  signal: AbortSignal
  retries?: RetryDelays
}

/** How long to wait before asking again while the server doesn't answer. Default: 1 s at first, doubling up to 32 s. */
export interface RetryDelays {
  initialDelay: number
  maxDelay: number
  multiplier: number
}

export interface TableStream {
  /** Reads a slice, one at a time. The stream hands over nothing from when the rows are read until `save` resolves. */
  readSubset<T>(subset: AcquisitionSubset, save: (page: SubsetPage) => Promise<T>): Promise<T>
  /** Asks for changes at once, on a new connection. */
  refresh(): void
}

/** Follows one table's changes on the server, and reads slices of it. */
export function openTableStream(options: TableStreamOptions): TableStream {
  const { url, position, onBatch, onLost, onError, signal, retries } = options
  /** A change must not be written before a page that was read before it. */
  const section = createExclusiveSection()
  let leavePage: Stop | null = null

  async function request(input: RequestInfo | URL, init: RequestInit = {}): Promise<Response> {
    const address = String(input)
    const { searchParams } = new URL(address)
    // The client asks from the beginning only when it has lost its place, which it doesn't always tell.
    if (!signal.aborted && searchParams.get('offset') === '-1') onLost()
    // It would go on asking for a slice for ever.
    if (signal.aborted) return new Response(null, { status: 400 })
    const isPage = searchParams.has('subset__limit')
    const response = await (isPage ? requestPage(address, init) : options.request(address, init).then(readWhole))
    // Of a void position that it learns of with a slice, the client doesn't tell either.
    if (response.status === 409) onLost()
    return response
  }

  async function requestPage(address: string, init: RequestInit) {
    const leave = await section.enter()
    try {
      const response = await readWhole(await options.request(address, { ...init, signal }))
      // Without this the client may ask for what follows, and nothing does.
      response.headers.set('electric-snapshot', 'true')
      if (response.ok) leavePage = leave
      else leave()
      return response
    } catch (error) {
      leave()
      throw error
    }
  }

  const stream = new ShapeStream({
    url,
    ...(position ? { handle: position.handle, offset: position.offset as `${number}_${number}` } : { offset: 'now' }),
    log: 'changes_only',
    // Larger than a number can be exactly.
    parser: { int8: text => text },
    fetchClient: request,
    signal,
    onError,
    // Hidden windows stay current too.
    runtimeVisibility: { subscribe: () => () => {} },
    warnOnHttp: false,
    ...(retries && { backoffOptions: retries }),
  })

  async function receive(messages: Message[]) {
    const position = { handle: stream.shapeHandle ?? '', offset: stream.lastOffset }
    const upToDate = messages.filter(message => isControlMessage(message)).find(isUpToDate)
    const batch = {
      changes: messages.filter(message => isChangeMessage(message)) as RowChange[],
      position,
      upToDateAt: upToDate ? String(upToDate.headers['global_last_seen_lsn'] ?? '') : null,
    }
    await section.run(async () => (signal.aborted ? undefined : onBatch(batch)))
  }
  stream.subscribe(receive)

  return {
    async readSubset(subset, save) {
      try {
        const { metadata, data } = await stream.fetchSnapshot(subset)
        return await save({ rows: data as RowChange[], metadata: snapshotMetadataSchema.parse(metadata) })
      } finally {
        leavePage?.()
      }
    },
    // It fails when the stream ends meanwhile.
    refresh: () => void stream.forceDisconnectAndRefresh().catch(() => {}),
  }
}

const isUpToDate = ({ headers }: { headers: { control: string } }) => headers.control === 'up-to-date'

/** The client asks again when an answer doesn't come, but not when it breaks off. */
async function readWhole({ status, headers, body }: Response): Promise<Response> {
  const response = new Response(body && (await new Response(body).arrayBuffer()), { status, headers })
  // By this it takes an answer for one out of a cache, and keeps quiet about it.
  response.headers.set('electric-cursor', '')
  return response
}
