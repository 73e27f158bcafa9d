import type { LocalDb } from '../../engine/local-db.ts'
import { acquisitionHashSql } from '../../mirror/internal-tables/replication-tables.ts'
import type { AdmittedDb } from '../admitted-db.ts'
import type { AcquisitionReceipt } from '../slices/coverage.ts'
import type { SlicePage } from '../slices/held-pages.ts'
import { SLICE_RECORDS_SQL, type SliceRecord, sliceState } from './slice-state.ts'

const LARGEST_BATCH = 32

export interface SliceRequest extends SlicePage {
  force_refresh: boolean
}

/**
 * Queues the requests in a JSON list for the leading window. One that already waits keeps its place. The time of a
 * request only grows, so that the leader can tell whether it was asked again meanwhile.
 */
export const INSERT_REQUESTS_SQL = `
  INSERT INTO _sync_requests AS known (table_name, acquisition, acquisition_hash, requested_at, force_refresh)
  SELECT table_name, acquisition, ${acquisitionHashSql('acquisition')}, clock_timestamp(), force_refresh
  FROM jsonb_to_recordset($1::jsonb) AS wanted (table_name text, acquisition text, force_refresh boolean)
  ON CONFLICT (table_name, acquisition_hash) DO UPDATE SET
    -- Another slice with the same hash must not be taken for this one: null is refused.
    acquisition = CASE WHEN known.acquisition = excluded.acquisition THEN known.acquisition END,
    error = CASE WHEN starts_with(known.error, 'Shape unavailable:') THEN known.error END,
    requested_at = greatest(clock_timestamp(), known.requested_at + interval '1 microsecond'),
    force_refresh = known.force_refresh OR excluded.force_refresh
  WHERE known.acquisition <> excluded.acquisition OR known.error IS NOT NULL OR excluded.force_refresh`

interface Batch {
  stamp: number
  requests: Map<string, SliceRequest>
  /** By the requests' ids: what the mirror holds already. */
  held: Promise<Map<string, AcquisitionReceipt>>
}

const openBatches = new WeakMap<LocalDb, Batch>()
const idOf = ({ table_name, acquisition }: SlicePage) => `${table_name} ${acquisition}`

/**
 * Returns a page's receipt when the mirror holds it. Otherwise, or to refresh it, asks the leading window for the page
 * and returns null. Requests of the same tick share one read and at most one write.
 */
export async function enqueueRequest(
  db: AdmittedDb,
  request: SliceRequest,
  stamp: number,
): Promise<AcquisitionReceipt | null> {
  let batch = openBatches.get(db)
  if (!batch || batch.stamp !== stamp || batch.requests.size >= LARGEST_BATCH) {
    batch = openBatch(db, stamp)
    openBatches.set(db, batch)
  }
  const id = idOf(request)
  const isForced = request.force_refresh || batch.requests.get(id)?.force_refresh === true
  batch.requests.set(id, { ...request, force_refresh: isForced })
  return (await batch.held).get(id) ?? null
}

function openBatch(db: AdmittedDb, stamp: number): Batch {
  const requests: Batch['requests'] = new Map()
  const held = Promise.resolve().then(() => {
    if (openBatches.get(db)?.requests === requests) openBatches.delete(db)
    return register(db, requests, stamp)
  })
  return { stamp, requests, held }
}

async function register(db: AdmittedDb, requests: Batch['requests'], stamp: number) {
  db.admission.assert(stamp)
  const { rows } = await db.query<SliceRecord>(SLICE_RECORDS_SQL, [JSON.stringify([...requests.values()])])
  db.admission.assert(stamp)
  const held = new Map<string, AcquisitionReceipt>()
  const needed: SliceRequest[] = []
  for (const record of rows) {
    const request = requests.get(idOf(record))!
    const state = sliceState(record)
    if (request.force_refresh || state.kind === 'failed' || state.kind === 'missing') needed.push(request)
    else if (state.kind === 'held') held.set(idOf(record), state.receipt)
  }
  if (needed.length > 0) {
    await db.replayableTransaction(transaction => transaction.exec(INSERT_REQUESTS_SQL, [JSON.stringify(needed)]))
  }
  return held
}
