/*
 * Supplies the SQL fragments that select a feed event with its contact, and turns a row of that
 * shape into a feed item. The fragments belong in one query: the columns read from the alias `c`,
 * which the join introduces, and both expect the event under the alias `fe`. The query has to
 * select `occurred_at` itself.
 */
import { type FeedItem, feedEventToFeedItem } from '@zenqo/local-db/feed/feed-item.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { parseDbTimestamp } from '@zenqo/ui/time/parse-db-timestamp.ts'

/** A feed event with its contact's display fields, which are null while the mirror lacks the contact. */
export interface FeedEventRow {
  id: string
  event_type: string
  title: string
  description: string | null
  contact_id: string | null
  company_id: string | null
  company_name: string | null
  company_logo_url: string | null
  event_data: unknown
  is_read: boolean
  is_pinned: boolean
  occurred_at: string
  contact_row_id: string | null
  contact_name: string | null
  contact_email: string | null
  contact_photo_url: string | null
  contact_title: string | null
  contact_company: string | null
}

/** Every field of a `FeedEventRow` but `occurred_at`, from the event `fe` and `FEED_CONTACT_JOIN`. */
export const FEED_EVENT_COLUMNS = sql`
  fe.id, fe.event_type, fe.title, fe.description, fe.contact_id, fe.company_id, fe.company_name, fe.company_logo_url,
  fe.event_data, fe.is_read, fe.is_pinned, c.id AS contact_row_id, c.full_name AS contact_name,
  c.primary_email AS contact_email, c.photo_url AS contact_photo_url, c.current_title AS contact_title,
  c.current_company_name AS contact_company`

/**
 * The left join keeps events whose contact is missing. Matching user and workspace besides the id
 * keeps a contact of another user or workspace out of the row.
 */
export const FEED_CONTACT_JOIN = sql`
  LEFT JOIN contacts AS c ON c.id = fe.contact_id AND c.user_id = fe.user_id AND c.workspace_id = fe.workspace_id`

/**
 * `contact_row_id` comes from the joined side, so it tells a contact that is present but has no
 * name from one that is absent. A time that can't be parsed becomes the start of 1970.
 */
export const feedRowToItem = (row: FeedEventRow): FeedItem | null =>
  feedEventToFeedItem({
    id: row.id,
    eventType: row.event_type,
    title: row.title,
    description: row.description,
    contactId: row.contact_id,
    contactResolved: row.contact_row_id !== null,
    companyId: row.company_id,
    contactName: row.contact_name,
    contactEmail: row.contact_email,
    contactPhotoUrl: row.contact_photo_url,
    contactTitle: row.contact_title,
    contactCompany: row.contact_company,
    companyName: row.company_name,
    companyLogoUrl: row.company_logo_url,
    eventData: row.event_data,
    isRead: row.is_read,
    isPinned: row.is_pinned,
    createdAt: parseDbTimestamp(row.occurred_at) ?? new Date(0),
  })
