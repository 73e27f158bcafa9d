/** By which the feed is ordered and grouped; `feed/feed-read-index.ts` keeps it. */
export const FEED_READ_INDEX_DDL = `
CREATE TABLE IF NOT EXISTS _feed_read_index (
  feed_id UUID PRIMARY KEY,
  projection_version INTEGER NOT NULL,
  render_kind TEXT,
  occurrence_key TEXT NOT NULL,
  run_id TEXT,
  occurred_at TIMESTAMPTZ NOT NULL,
  headline_priority SMALLINT NOT NULL,
  role_priority SMALLINT NOT NULL
);
CREATE INDEX IF NOT EXISTS _feed_read_index_occurrence_idx ON _feed_read_index (occurrence_key, feed_id);
CREATE INDEX IF NOT EXISTS _feed_read_index_time_idx ON _feed_read_index (occurred_at DESC, feed_id DESC);
`
