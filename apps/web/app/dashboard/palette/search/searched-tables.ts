import type { Searched } from './searched.ts'

const latest = (column: string) => `date_part('epoch', ${column})`
const trimmed = (column: string) => `nullif(btrim(${column}, E' \\t\\n\\r'), '')`

export const searchedPeople: Searched = {
  table: 'contacts',
  where: 'NOT is_archived AND NOT is_self',
  texts: [
    { sql: 'full_name', scores: { whole: 1, start: 0.95, word: 0.8, within: 0.5 } },
    { sql: 'first_name', scores: { start: 0.9, within: 0.25 } },
    {
      sql: `coalesce(${['primary_email', 'work_email', 'personal_email'].map(trimmed).join(', ')})`,
      scores: { start: 0.85, within: 0.3 },
    },
    { sql: 'current_company_name', scores: { start: 0.7, within: 0.4 } },
    { sql: 'current_title', scores: { start: 0.65, within: 0.35 } },
  ],
  order: [latest('last_touch_at')],
}

export const searchedCompanies: Searched = {
  table: 'user_companies',
  texts: [
    { sql: 'company_name', scores: { whole: 1, start: 0.95, word: 0.85, within: 0.5 } },
    { sql: 'industry', scores: { start: 0.6, within: 0.4 } },
  ],
  order: ['is_watchlisted::int', 'contact_count'],
}

/** What is no list of texts names nobody. */
const participants = (between: string) =>
  `(SELECT string_agg(participant #>> '{}', ${between})
    FROM jsonb_array_elements(CASE jsonb_typeof(participants) WHEN 'array' THEN participants END) AS participant
    WHERE jsonb_typeof(participant) = 'string')`

export const searchedThreads: Searched = {
  table: 'mail_threads',
  where: `NOT archived AND thread_id <> ''`,
  texts: [
    { sql: 'subject_normalized', scores: { whole: 1, start: 0.95, word: 0.85, within: 0.55 } },
    // Words that reach from one name into the next find no conversation, but they lift one that was found.
    { sql: participants(`' '`), scores: { start: 0.7, within: 0.4 }, onlyRanks: true },
    { sql: participants('chr(10)'), scores: { within: 0.4 } },
    { sql: 'snippet', scores: { within: 0.3 } },
  ],
  order: [latest('last_message_at')],
}

export const searchedTasks: Searched = {
  table: 'tasks',
  texts: [
    { sql: 'title', scores: { whole: 1, start: 0.95, word: 0.85, within: 0.55 } },
    { sql: 'description', scores: { within: 0.3 } },
  ],
  order: ['(NOT completed)::int', latest('updated_at')],
}

export const searchedFeed: Searched = {
  table: 'feed_events',
  where: `NOT is_dismissed
    AND (SELECT is_archived FROM contacts WHERE contacts.id = searched.contact_id) IS NOT TRUE`,
  dependsOn: ['contacts'],
  texts: [
    { sql: 'title', scores: { whole: 1, start: 0.95, word: 0.85, within: 0.5 } },
    { sql: 'company_name', scores: { start: 0.65, within: 0.35 } },
    { sql: 'description', scores: { within: 0.25 } },
  ],
  order: ['is_pinned::int', latest('created_at')],
}

export const searchedNotes: Searched = {
  table: 'contact_notes',
  texts: [{ sql: 'coalesce(content_plain, content)', scores: { whole: 1, start: 0.85, word: 0.7, within: 0.5 } }],
  order: ['pinned::int', latest('created_at')],
}

/** In the order in which they are read: people are looked for most, and mail takes longest. */
export const SEARCHED_TABLES = [
  searchedPeople,
  searchedCompanies,
  searchedTasks,
  searchedNotes,
  searchedFeed,
  searchedThreads,
]
