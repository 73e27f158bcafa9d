/*
 * Builds the SQL that turns stored events into a feed of entries. All three queries start from the
 * same `canonical` rows, which leave out hidden events, keep one row for each occurrence and give
 * it an entry key. The first query ranks the entries and returns a window of them; the other two
 * take an entry's key and list its rows. A key must be used with the filter it was read under, or
 * its rows may not match the count shown.
 */
import { outsideNetworkSql } from '@zenqo/hooks/records/network.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { FEED_READ_INDEX_VERSION } from '@zenqo/local-db/feed/feed-read-index.ts'
import { sql, sqlText } from '@zenqo/local-db/schema/sql.ts'
import { FEED_CONTACT_JOIN, FEED_EVENT_COLUMNS, type FeedEventRow } from '../feed-event-row.ts'
import { type FeedFilter, typesFor } from './filters.ts'

/**
 * Cuts the entries after they are numbered, so offset 120 returns the indexes 120 to 239, while
 * positions and counts still cover the whole feed.
 */
const FEED_WINDOW_SIZE = 120
/**
 * The member query adds 1 to its offset to skip the headline, so offset 0 returns the ranks 2 to
 * 41. This agrees with `target_member_index`, where rank 2 is index 0; the headline itself also
 * gets 0.
 */
export const FEED_MEMBER_WINDOW_SIZE = 40
/**
 * A page with fewer ids than this tells the caller that it was the last.
 */
export const GROUP_ID_PAGE_SIZE = 60

/**
 * Compared with the index's `render_kind` and not with the stored `event_type`. Events of other
 * kinds stand alone even if they carry a run.
 */
const GROUPABLE_FEED_TYPES = [
  'promotion',
  'job_change',
  'role_change',
  'education_change',
  'location_change',
  'headline_change',
  'bio_change',
]

export interface FeedRead {
  scope: AccountScope
  /**
   * Applied before twins are dropped and groups are formed, so a run of three changes counts as 1
   * if the filter reads only one of their types.
   */
  filter: FeedFilter
  /** Decides which events have expired. */
  nowMs: number
}

/** An entry of the feed: one event, or the headline of one contact's changes from one enrichment run. */
export interface FeedWindowRow extends FeedEventRow {
  /**
   * 'group:' with the contact and the run, or else the event's own id. Pinning a member therefore
   * takes it out of its group and gives it a key of its own.
   */
  entry_key: string
  /**
   * Includes the headline: 3 means a headline and two members. A single event has 1.
   */
  entry_count: number
  /**
   * For a group, true only if all of its rows are read.
   */
  entry_read: boolean
  /**
   * The time that places the entry. For a group this is its newest change, which can be later than
   * the headline's own `occurred_at`.
   */
  entry_timestamp: string
}

/**
 * The single row that the window query returns. It exists for an empty feed and for an offset past
 * the end too, with `rows` as an empty array and not null.
 */
export interface FeedWindowSnapshot {
  rows: FeedWindowRow[]
  /** Of all entries, whether they are in the window or not. So are the other fields. */
  total: number
  /** The target that this snapshot was read for. */
  target_id: string | null
  /**
   * Counted from 0, and null when the feed doesn't hold the target. The search goes by occurrence,
   * so a twin that isn't shown leads to the row that stands for it.
   */
  target_index: number | null
  /** The target's position among its group's members. */
  target_member_index: number | null
  /**
   * Taken from the stored event, so a dismissed or snoozed target still has one. Null if the
   * account has no row with that id.
   */
  target_reference: Pick<FeedEventRow, 'contact_id' | 'company_id' | 'event_data'> | null
  newest_unpinned: string | null
  /**
   * Pinned entries don't count. Without a `viewedTop` the comparison gives null for each entry,
   * and the result is 0.
   */
  new_count: number
}

/** Defines `canonical`: one eligible row for each occurrence, with the key of its entry. */
const canonicalRows = ({ scope, filter, nowMs }: FeedRead) => sql`
  occurrences AS (
    SELECT DISTINCT ON (i.occurrence_key COLLATE "C") fe.id, fe.contact_id, fe.is_pinned, fe.is_read,
      i.occurrence_key, i.render_kind, i.run_id, i.occurred_at, i.headline_priority, i.role_priority
    FROM feed_events AS fe
    JOIN _feed_read_index AS i ON i.feed_id = fe.id AND i.projection_version = ${FEED_READ_INDEX_VERSION}
    WHERE fe.user_id = ${scope.userId} AND fe.workspace_id = ${scope.workspaceId} AND NOT fe.is_dismissed
      AND (fe.expires_at IS NULL OR fe.expires_at > ${new Date(nowMs).toISOString()}::timestamptz)
      AND fe.event_type = ANY (${typesFor(filter)}::text[])
      AND NOT EXISTS (
        SELECT FROM snoozed_items AS s
        WHERE s.entity_type = 'feed_event' AND s.entity_id = fe.id AND s.status = 'pending'
          AND s.user_id = fe.user_id AND s.workspace_id = fe.workspace_id
      )
      AND NOT EXISTS (
        SELECT FROM contacts AS c
        WHERE c.id = fe.contact_id AND (c.is_archived OR c.is_self OR ${sqlText(outsideNetworkSql('c'))})
      )
    ORDER BY i.occurrence_key COLLATE "C", fe.is_pinned DESC, fe.id DESC
  ), canonical AS (
    SELECT *, CASE WHEN is_grouped THEN 'group:' || contact_id || ':' || run_id ELSE id::text END AS entry_key
    FROM occurrences, LATERAL (
      SELECT NOT is_pinned AND contact_id IS NOT NULL AND run_id IS NOT NULL
        AND render_kind = ANY (${GROUPABLE_FEED_TYPES}::text[]) AS is_grouped
    )
    WHERE render_kind IS NOT NULL
  )`

/** A group is placed by its newest change, and headed by its most important one. */
const CHRONOLOGY = sql`occurred_at DESC, role_priority, id DESC`
/**
 * The id at the end of `CHRONOLOGY` settles all ties, so the window and the member query agree on
 * who heads a group. If a promotion at 9 has a higher priority than a headline change at 12, the
 * promotion heads the group, which is still placed at 12.
 */
const HEAD_ORDER = sql`headline_priority DESC, ${CHRONOLOGY}`

/**
 * The entries from `offset` on, all in one row, with the place of the `target` event and the number of entries newer
 * than `viewedTop`.
 */
export const feedWindowSql = (
  read: FeedRead,
  target: string | null,
  viewedTop: string | null,
  offset: number,
) => sql<FeedWindowSnapshot>`
  WITH ${canonicalRows(read)}, ranked AS (
    -- Most entries are single events, which need no sorting.
    SELECT id, occurrence_key, entry_key, is_grouped, is_pinned, occurred_at, 1 AS head_rank, 1 AS entry_count,
      is_read AS entry_read, occurred_at AS entry_timestamp, role_priority AS entry_role, id AS source_id
    FROM canonical WHERE NOT is_grouped
    UNION ALL
    SELECT id, occurrence_key, entry_key, is_grouped, is_pinned, occurred_at,
      row_number() OVER (PARTITION BY contact_id, run_id ORDER BY ${HEAD_ORDER}) AS head_rank,
      count(*) OVER entry AS entry_count, bool_and(is_read) OVER entry AS entry_read,
      first_value(occurred_at) OVER entry AS entry_timestamp,
      first_value(role_priority) OVER entry AS entry_role, first_value(id) OVER entry AS source_id
    FROM canonical WHERE is_grouped
    WINDOW entry AS (PARTITION BY contact_id, run_id ORDER BY ${CHRONOLOGY} ROWS BETWEEN UNBOUNDED PRECEDING AND UNBOUNDED FOLLOWING)
  ), entries AS (
    SELECT *, row_number() OVER (ORDER BY is_pinned DESC, entry_timestamp DESC, entry_role, source_id DESC) - 1 AS entry_index
    FROM ranked WHERE head_rank = 1
  ), target AS (
    SELECT id, contact_id, company_id, event_data FROM feed_events
    WHERE id = ${target}::uuid AND user_id = ${read.scope.userId} AND workspace_id = ${read.scope.workspaceId}
  ), found AS (
    SELECT entry_key, head_rank, is_grouped FROM ranked
    WHERE occurrence_key = (SELECT occurrence_key FROM _feed_read_index WHERE feed_id = (SELECT id FROM target))
  )
  SELECT
    (
      SELECT COALESCE(json_agg(shown ORDER BY entry_index), '[]') FROM (
        SELECT ${FEED_EVENT_COLUMNS}, e.occurred_at, entry_key, entry_count, entry_read, entry_timestamp, entry_index
        FROM (SELECT * FROM entries ORDER BY entry_index LIMIT ${FEED_WINDOW_SIZE} OFFSET ${offset}) AS e
        JOIN feed_events AS fe ON fe.id = e.id ${FEED_CONTACT_JOIN}
      ) AS shown
    ) AS rows,
    count(*)::int AS total,
    ${target}::text AS target_id,
    (SELECT entry_index::int FROM entries JOIN found USING (entry_key)) AS target_index,
    (SELECT GREATEST(head_rank - 2, 0)::int FROM found WHERE is_grouped) AS target_member_index,
    (SELECT to_jsonb(target) - 'id' FROM target) AS target_reference,
    to_json(max(entry_timestamp) FILTER (WHERE NOT is_pinned)) AS newest_unpinned,
    -- From a sub-select, or the text would be parsed again for each entry.
    count(*) FILTER (WHERE NOT is_pinned AND entry_timestamp > (SELECT ${viewedTop}::text::timestamptz))::int AS new_count
  FROM entries`

/** A window of a group's members, which follow its headline. */
export const feedMemberWindowSql = (read: FeedRead, entryKey: string, offset: number) => sql<FeedEventRow>`
  WITH ${canonicalRows(read)}, members AS (
    SELECT id, occurred_at, row_number() OVER (ORDER BY ${HEAD_ORDER}) AS head_rank FROM canonical
    WHERE entry_key = ${entryKey} ORDER BY head_rank LIMIT ${FEED_MEMBER_WINDOW_SIZE} OFFSET ${offset + 1}
  )
  SELECT ${FEED_EVENT_COLUMNS}, to_json(m.occurred_at) AS occurred_at
  FROM members AS m JOIN feed_events AS fe ON fe.id = m.id ${FEED_CONTACT_JOIN} ORDER BY head_rank`

/** A page of the ids of an entry's rows. */
export const feedGroupIdsSql = (read: FeedRead, entryKey: string, after: string | null) => sql<{ id: string }>`
  WITH ${canonicalRows(read)}
  SELECT id FROM canonical WHERE entry_key = ${entryKey} ${after ? sql`AND id > ${after}::uuid` : sql``}
  ORDER BY id LIMIT ${GROUP_ID_PAGE_SIZE}`
