import { feedEventDisplay } from '@zenqo/local-db/display/feed-event.ts'
import { contactNoteDisplay } from '@zenqo/local-db/display/note.ts'
import { str } from '@zenqo/local-db/display/read-fields.ts'
import { taskDisplay } from '@zenqo/local-db/display/task.ts'
import { personInitials } from '@zenqo/ui/people/initials.ts'
import { createEntityProvider } from './entity-provider.ts'
import { shorten } from './shorten.ts'

const COPY = {
  completed: 'Completed',
  due: (date: Date) => `Due ${date.toLocaleDateString(undefined, { month: 'short', day: 'numeric' })}`,
  note: 'Note',
}

export const tasksProvider = createEntityProvider({
  id: 'tasks',
  label: 'Reminders',
  priority: 60,
  index: 'tasks',
  limit: 6,
  sql: `SELECT id, title, completed, priority, due_at, updated_at
        FROM tasks
        WHERE workspace_id = $1 AND id = ANY($2::uuid[])`,
  toItem(row) {
    const task = taskDisplay(row)
    if (!task) return null
    const { id, title, completed, priority, dueAt } = task
    const due = dueAt ? COPY.due(new Date(dueAt)) : null
    const subtitle = completed ? COPY.completed : [due, priority !== 'none' && priority].filter(Boolean).join(' · ')
    return {
      title,
      ...(subtitle && { subtitle }),
      icon: 'CheckSquare',
      intent: { kind: 'navigate', to: `/dashboard/reminders?task=${id}${completed ? '&tab=completed' : ''}` },
    }
  },
})

export const feedProvider = createEntityProvider({
  id: 'feed',
  label: 'Feed',
  priority: 55,
  index: 'feed',
  limit: 6,
  sql: `SELECT id, title, company_name, event_type, created_at
        FROM feed_events AS event
        WHERE workspace_id = $1 AND id = ANY($2::uuid[]) AND NOT is_dismissed
          AND NOT EXISTS (SELECT FROM contacts WHERE contacts.id = event.contact_id AND is_archived)`,
  toItem(row) {
    const event = feedEventDisplay(row)
    if (!event) return null
    const subtitle = [event.companyName?.trim(), event.eventType.replaceAll('_', ' ')].filter(Boolean).join(' · ')
    return {
      title: event.title,
      ...(subtitle && { subtitle }),
      icon: 'Signal03',
      intent: { kind: 'navigate', to: `/dashboard/feed?event=${event.id}` },
    }
  },
})

export const notesProvider = createEntityProvider({
  id: 'notes',
  label: 'Notes',
  priority: 50,
  index: 'notes',
  limit: 6,
  sql: `SELECT note.id, contact_id, content, content_plain, note.created_at,
          contact.full_name AS contact_name, contact.photo_url AS contact_photo_url
        FROM contact_notes AS note
        LEFT JOIN contacts AS contact ON contact.id = note.contact_id AND contact.user_id = note.user_id
          AND contact.workspace_id = note.workspace_id AND NOT contact.is_archived
        WHERE note.workspace_id = $1 AND note.id = ANY($2::uuid[])`,
  toItem(row) {
    const note = contactNoteDisplay(row)
    if (!note) return null
    const name = str(row, 'contact_name')?.trim()
    const subtitle = [name, shorten(note.contentPlain ?? note.content)].filter(Boolean).join(' · ')
    return {
      title: name ? `${COPY.note} · ${name}` : COPY.note,
      ...(subtitle && { subtitle }),
      avatar: { src: str(row, 'contact_photo_url'), initials: personInitials(name ?? '', 'first and last') || '?' },
      intent: { kind: 'navigate', to: `/dashboard/profile/${note.contactId}?note=${note.id}` },
    }
  },
})
