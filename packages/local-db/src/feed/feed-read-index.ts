import { sha256Hex } from '@zenqo/contracts/sha256.ts'
import type { RowOf } from '../schema/table-row.ts'
import type { feedEvents } from '../schema/tables/home/feed-events.ts'
import type { SqlRunner } from '../engine/sql-runner.ts'
import { feedEventToFeedItem, type FeedItem, parseDate } from './feed-item.ts'
import { asRecord } from './linkedin-change.ts'

/** Raise it when the rules below or those of `feed-item.ts` change: every store then computes its index again. */
export const FEED_READ_INDEX_VERSION = 2

const BATCH_SIZE = 500

/**
 * The feed shows what one enrichment run found on a profile as one entry. The change with the highest number heads it.
 */
export const FEED_HEADLINE_PRIORITY: Readonly<Record<FeedItem['type'], number>> = {
  promotion: 7,
  job_change: 6,
  role_change: 5,
  education_change: 4,
  location_change: 3,
  headline_change: 2,
  bio_change: 1,
  company_funding: 0,
  company_headcount_change: 0,
  system_message: 0,
}

const SOURCE_COLUMNS = 'id, event_type, title, description, contact_id, company_id, event_data, created_at'
type SourceRow = Pick<
  RowOf<typeof feedEvents>,
  'id' | 'event_type' | 'title' | 'description' | 'contact_id' | 'company_id' | 'event_data' | 'created_at'
>

/** The database refuses an index entry of more than 2,704 bytes, and a character can take four. */
const MAX_KEY_LENGTH = 500

/** The event's row of the index: what the feed's SQL orders, groups and filters by. */
async function projectFeedReadFacts(row: SourceRow) {
  const data = asRecord(row.event_data)
  const occurredAt = storableDate(parseDate(data['detectedAt'])) ?? row.created_at
  const item = feedEventToFeedItem({
    id: row.id,
    eventType: row.event_type,
    title: row.title,
    description: row.description,
    contactId: row.contact_id,
    companyId: row.company_id,
    eventData: row.event_data,
    createdAt: occurredAt,
    contactName: null,
    contactPhotoUrl: null,
    contactTitle: null,
    contactCompany: null,
    companyName: null,
    companyLogoUrl: null,
    isRead: false,
    isPinned: false,
  })
  const occurrence = data['occurrenceId'] ?? ''
  const occurrenceKey = (typeof occurrence === 'string' ? occurrence : JSON.stringify(occurrence)) || row.id
  return {
    feed_id: row.id,
    projection_version: FEED_READ_INDEX_VERSION,
    render_kind: item?.type ?? null,
    occurrence_key: occurrenceKey.length > MAX_KEY_LENGTH ? await sha256Hex(occurrenceKey) : occurrenceKey,
    run_id: item?.enrichmentRunId ?? null,
    occurred_at: occurredAt.toISOString(),
    headline_priority: item ? FEED_HEADLINE_PRIORITY[item.type] : 0,
    role_priority: data['changeKind'] === 'role_added' ? 0 : 1,
  }
}

/** The database takes no year beyond 9999 in the form that JavaScript gives it. */
const storableDate = (date: Date | null) =>
  date && date.getUTCFullYear() >= 1 && date.getUTCFullYear() <= 9999 ? date : null

/** Call it with every event that was delivered, changed or removed, in the transaction that did so. */
export async function refreshFeedReadIndex(transaction: SqlRunner, ids: readonly string[]): Promise<void> {
  for (let start = 0; start < ids.length; start += BATCH_SIZE) {
    const batch = ids.slice(start, start + BATCH_SIZE)
    const { rows: gone } = await transaction.query<{ feed_id: string }>(
      `SELECT feed_id FROM _feed_read_index
       WHERE feed_id = ANY($1::uuid[]) AND NOT EXISTS (SELECT FROM feed_events WHERE id = feed_id)`,
      [batch],
    )
    if (gone.length > 0) {
      await transaction.query('DELETE FROM _feed_read_index WHERE feed_id = ANY($1::uuid[])', [
        gone.map(row => row.feed_id),
      ])
    }
    const { rows } = await transaction.query<SourceRow>(
      `SELECT ${SOURCE_COLUMNS} FROM feed_events WHERE id = ANY($1::uuid[])`,
      [batch],
    )
    await writeFacts(transaction, rows)
  }
}

export async function rebuildFeedReadIndex(transaction: SqlRunner): Promise<void> {
  await transaction.exec('DELETE FROM _feed_read_index')
  let last: string | null = null
  for (;;) {
    const { rows }: { rows: SourceRow[] } = await transaction.query<SourceRow>(
      `SELECT ${SOURCE_COLUMNS} FROM feed_events WHERE $1::uuid IS NULL OR id > $1 ORDER BY id LIMIT ${BATCH_SIZE}`,
      [last],
    )
    await writeFacts(transaction, rows)
    if (rows.length < BATCH_SIZE) return
    last = rows.at(-1)!.id
  }
}

/** Writes only rows that differ, since any write has every open feed read again. */
async function writeFacts(transaction: SqlRunner, rows: readonly SourceRow[]) {
  if (rows.length === 0) return
  const facts = await Promise.all(rows.map(projectFeedReadFacts))
  const { rows: changed } = await transaction.query<{ feed_id: string }>(
    `SELECT fact.feed_id FROM jsonb_populate_recordset(NULL::_feed_read_index, $1::jsonb) AS fact
     LEFT JOIN _feed_read_index AS known ON known.feed_id = fact.feed_id
     WHERE known IS DISTINCT FROM fact`,
    [JSON.stringify(facts)],
  )
  if (changed.length === 0) return
  const changedIds = new Set(changed.map(row => row.feed_id))
  await transaction.query(
    `INSERT INTO _feed_read_index SELECT * FROM jsonb_populate_recordset(NULL::_feed_read_index, $1::jsonb)
     ON CONFLICT (feed_id) DO UPDATE SET
       projection_version = excluded.projection_version,
       render_kind = excluded.render_kind,
       occurrence_key = excluded.occurrence_key,
       run_id = excluded.run_id,
       occurred_at = excluded.occurred_at,
       headline_priority = excluded.headline_priority,
       role_priority = excluded.role_priority`,
    [JSON.stringify(facts.filter(fact => changedIds.has(fact.feed_id)))],
  )
}
