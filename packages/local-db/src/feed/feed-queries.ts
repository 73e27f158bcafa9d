// For screens that read the feed straight from `feed_events`. They add the user and the workspace themselves.

/**
 * Two common table expressions. `eligible_feed` leaves out what is dismissed, expired or snoozed; in `ranked_feed` the
 * one event that stands for an occurrence has the `occurrence_rank` 1. `nowParameter` is a placeholder such as "$1".
 */
export const feedEligibilityCtes = (nowParameter: string) => `
  eligible_feed AS (
    SELECT fe.* FROM feed_events AS fe
    WHERE fe.is_dismissed = false AND (fe.expires_at IS NULL OR fe.expires_at > ${nowParameter}::timestamptz)
      AND NOT EXISTS (
        SELECT FROM snoozed_items WHERE entity_type = 'feed_event' AND entity_id = fe.id AND status = 'pending'
      )
  ), ranked_feed AS (
    SELECT *, row_number() OVER (
        PARTITION BY user_id, COALESCE(NULLIF(event_data ->> 'occurrenceId', ''), id::text)
        ORDER BY is_pinned DESC, id DESC
      ) AS occurrence_rank
    FROM eligible_feed
  )`

/** When the event of the row `fe` happened. */
export const FEED_OCCURRED_AT_SQL =
  'COALESCE((SELECT occurred_at FROM _feed_read_index WHERE feed_id = fe.id), fe.created_at)'
