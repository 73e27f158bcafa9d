import { bool, str } from '@zenqo/local-db/display/read-fields.ts'
import { hasWordFrom, lower, moment, thenById } from './matching.ts'
import { type Searched, WRITTEN } from './search-index.ts'

// Reminders, notes and what happened in the network.

interface SearchedText {
  id: string
  text: string
  /** What comes first among equals, and then the latest. */
  isFirst: boolean
  at: number
}
const firstThenLatest = (a: SearchedText, b: SearchedText) =>
  Number(b.isFirst) - Number(a.isFirst) || thenById(b.at - a.at, a, b)

export const searchedTasks: Searched<SearchedText & { description: string }> = {
  table: 'tasks',
  columns: 'title, description, completed, updated_at',
  read: row => ({
    id: String(row['id']),
    text: lower(row, 'title'),
    description: lower(row, 'description'),
    isFirst: !bool(row, 'completed'),
    at: moment(row, 'updated_at'),
  }),
  texts: task => [task.text, task.description],
  rules: query => [
    [1, task => task.text === query],
    [0.95, task => task.text.startsWith(query)],
    [0.85, task => hasWordFrom(task.text, query)],
    [0.55, task => task.text.includes(query)],
    [0.3, task => task.description.includes(query)],
  ],
  compare: firstThenLatest,
}

export const searchedNotes: Searched<SearchedText> = {
  table: 'contact_notes',
  columns: 'coalesce(content_plain, content) AS text, pinned, created_at',
  read: row => ({
    id: String(row['id']),
    text: (str(row, 'text') ?? '').toLowerCase(),
    isFirst: bool(row, 'pinned'),
    at: moment(row, 'created_at'),
  }),
  texts: note => [note.text],
  rules: query => [
    [1, note => note.text === query],
    [0.85, note => note.text.startsWith(query)],
    [0.7, note => hasWordFrom(note.text, query)],
    [0.5, note => note.text.includes(query)],
  ],
  compare: firstThenLatest,
}

export const searchedFeed: Searched<SearchedText & { company: string; description: string }> = {
  table: 'feed_events',
  columns: `title, company_name, description, is_pinned, created_at, is_dismissed OR EXISTS (
      SELECT FROM contacts WHERE contacts.id = feed_events.contact_id AND contacts.is_archived) AS is_hidden`,
  alsoChanged: `contact_id IN (SELECT id FROM contacts WHERE ${WRITTEN})`,
  read: row =>
    bool(row, 'is_hidden')
      ? null
      : {
          id: String(row['id']),
          text: lower(row, 'title'),
          company: lower(row, 'company_name'),
          description: lower(row, 'description'),
          isFirst: bool(row, 'is_pinned'),
          at: moment(row, 'created_at'),
        },
  texts: event => [event.text, event.company, event.description],
  rules: query => [
    [1, event => event.text === query],
    [0.95, event => event.text.startsWith(query)],
    [0.85, event => hasWordFrom(event.text, query)],
    [0.65, event => event.company.startsWith(query)],
    [0.5, event => event.text.includes(query)],
    [0.35, event => event.company.includes(query)],
    [0.25, event => event.description.includes(query)],
  ],
  compare: firstThenLatest,
}
