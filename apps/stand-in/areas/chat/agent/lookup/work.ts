import type { SemanticReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { type Sql, sql } from '@zenqo/local-db/schema/sql.ts'
import { ownedBy } from '../../../../database/query.ts'
import type { Asking } from '../turn.ts'
import { MAX_ROWS, withTotal } from '../wording.ts'

type Counted<Row> = Row & { total: number }

export interface CalendarEvent {
  id: string
  title: string
  description: string | null
  location: string | null
  startsAt: Date
  endsAt: Date
  isAllDay: boolean
}

/** By a condition on the alias `e`, the earliest first. */
export async function findEvents({ query, account }: Asking, condition: Sql, limit = MAX_ROWS) {
  const { rows, total } = withTotal(
    await query(sql<Counted<CalendarEvent>>`
      SELECT id, coalesce(title, 'Untitled event') AS title, description, location, start_time AS "startsAt",
        end_time AS "endsAt", is_all_day AS "isAllDay", count(*) OVER () AS total
      FROM calendar_events e WHERE ${ownedBy(account, 'e')} AND status <> 'cancelled' AND (${condition})
      ORDER BY start_time, id LIMIT ${limit}`),
  )
  return { events: rows, total }
}

export interface Task {
  id: string
  title: string
  dueAt: Date | null
}

/** Open tasks by a condition on the alias `t`, the earliest due first. */
export async function findTasks({ query, account }: Asking, condition: Sql) {
  const { rows, total } = withTotal(
    await query(sql<Counted<Task>>`
      SELECT id, title, due_at AS "dueAt", count(*) OVER () AS total
      FROM tasks t WHERE ${ownedBy(account, 't')} AND NOT completed AND status <> 'cancelled' AND (${condition})
      ORDER BY due_at NULLS LAST, created_at DESC, id LIMIT ${MAX_ROWS}`),
  )
  return { tasks: rows, total }
}

export interface Email {
  id: string
  conversationId: string | null
  subject: string
  fromName: string
  fromEmail: string
  at: Date
}

/** Received mail outside trash and spam, by a condition on the alias `m`, the newest first. */
export async function findEmails({ query, account }: Asking, condition: Sql) {
  const { rows, total } = withTotal(
    await query(sql<Counted<Email>>`
      SELECT id, conversation_id AS "conversationId", coalesce(nullif(subject, ''), '(no subject)') AS subject,
        coalesce(from_name, from_email, '') AS "fromName", coalesce(from_email, '') AS "fromEmail",
        coalesce(received_at, created_at) AS at, count(*) OVER () AS total
      FROM mailbox_messages m
      WHERE ${ownedBy(account, 'm')} AND NOT is_outbound AND folder NOT IN ('drafts', 'trash', 'spam') AND (${condition})
      ORDER BY at DESC, id LIMIT ${MAX_ROWS}`),
  )
  return { emails: rows, total }
}

export interface Group {
  id: string
  name: string
}

/** By a condition on the alias `g`. */
export const findGroups = ({ query, account }: Asking, condition: Sql) =>
  query(sql<Group>`SELECT id, name FROM contact_lists g WHERE ${ownedBy(account, 'g')} AND (${condition})
    ORDER BY sort_order, name LIMIT ${MAX_ROWS}`)

export const eventReference = ({ id, title }: CalendarEvent): SemanticReference => ({
  kind: 'event',
  eventId: id,
  name: title,
})
export const taskReference = ({ id, title }: Task): SemanticReference => ({ kind: 'task', taskId: id, name: title })
export const emailReference = ({ id, subject }: Email): SemanticReference => ({
  kind: 'email',
  emailId: id,
  name: subject,
})
export const groupReference = ({ id, name }: Group): SemanticReference => ({ kind: 'group', groupId: id, name })
