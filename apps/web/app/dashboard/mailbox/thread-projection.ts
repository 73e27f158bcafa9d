import { type MailboxMessage, mailboxMessageDisplay } from '@zenqo/local-db/display/mail.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { answeredIds, headerKey, MAX_HEADER_HOPS, walkHeaders } from './threads/header-links.ts'

const NO_SENDER = '(No sender)'

/** One of the user's mail connections; a deactivated one counts as removed. */
export interface ProjectionIdentity {
  connectionId: string
  email: string
  deactivatedAt: string | null
}

export interface ThreadActor {
  direction: 'self' | 'correspondent' | 'unknown'
  email: string | null
  name: string | null
  /** What the reader shows as the sender. */
  label: string
}

export interface ProjectedMessage {
  row: MailboxMessage
  actor: ThreadActor
}

export interface ThreadProjection {
  /** Oldest first. */
  messages: readonly ProjectedMessage[]
  draft: MailboxMessage | null
}

export interface ProjectionInput {
  rows: readonly MailboxMessage[]
  seedId: string
  identities?: readonly ProjectionIdentity[]
  includeTrashed?: boolean
  /** The rows are one thread already, so no header is followed. */
  membersResolved?: boolean
  maxHops?: number
}

const EMPTY_THREAD: ThreadProjection = { messages: [], draft: null }

export const displayRows = (rows: readonly Row[]) => rows.flatMap(row => mailboxMessageDisplay(row) ?? [])
export const normalizeEmail = (email: string | null | undefined) => email?.trim().toLowerCase() || null
export const isDraftRow = ({ isDraft, folder }: MailboxMessage) => isDraft || folder === 'drafts'
export const removedMailConnectionIds = (identities: readonly ProjectionIdentity[]): ReadonlySet<string | null> =>
  new Set(identities.flatMap(({ connectionId, deactivatedAt }) => (deactivatedAt ? connectionId : [])))

// The times are ISO texts of one format, so they order as text.
const timestamp = (row: MailboxMessage) => row.receivedAt ?? row.sentAt ?? row.createdAt ?? ''
const draftTimestamp = (row: MailboxMessage) => row.updatedAt ?? timestamp(row)
const compare = (a: string, b: string) => Number(a > b) - Number(a < b)
const ascending = (a: MailboxMessage, b: MailboxMessage) => compare(timestamp(a), timestamp(b)) || compare(a.id, b.id)
const newestFirst = (a: MailboxMessage, b: MailboxMessage) =>
  compare(draftTimestamp(b), draftTimestamp(a)) || compare(b.id, a.id)

/** Only the address of the message's own mailbox makes a sender the user, not that of another of their accounts. */
export function actorFor(row: MailboxMessage, mailboxes: ReadonlyMap<string | null, string | null>): ThreadActor {
  const email = normalizeEmail(row.fromEmail)
  const name = row.fromName
  if (row.isOutbound || (email && email === mailboxes.get(row.connectionId))) {
    return { direction: 'self', email, name, label: 'You' }
  }
  const label = name?.trim() || email
  if (!label) return { direction: 'unknown', email: null, name: null, label: NO_SENDER }
  return { direction: 'correspondent', email, name, label }
}

/** The seed's thread among the rows. Empty when the seed is missing, deleted, a draft or in a removed mailbox. */
export function projectThread(input: ProjectionInput): ThreadProjection {
  const { rows, seedId, identities = [], includeTrashed, membersResolved, maxHops = MAX_HEADER_HOPS } = input
  const visible = rows.filter(({ isDeleted, folder }) => !isDeleted || (includeTrashed && folder === 'trash'))
  const seed = visible.find(({ id }) => id === seedId)
  if (!seed || isDraftRow(seed) || removedMailConnectionIds(identities).has(seed.connectionId)) return EMPTY_THREAD

  const eligible = visible.filter(({ connectionId }) => connectionId === seed.connectionId)
  const start = eligible.filter(row => row === seed || (seed.threadId && row.threadId === seed.threadId))
  const members = membersResolved ? eligible : walkHeaders(eligible, start, maxHops)
  const messages = members.filter(row => !isDraftRow(row)).sort(ascending)

  const threadIds = new Set(messages.map(({ threadId }) => threadId))
  const messageIds = new Set(messages.map(({ rfcMessageId }) => rfcMessageId))
  const joins = (draft: MailboxMessage) =>
    membersResolved ||
    (draft.threadId && threadIds.has(draft.threadId)) ||
    answeredIds(draft).some(id => messageIds.has(id))
  const [draft = null] = eligible.filter(row => row.isDraft && row.folder === 'drafts' && joins(row)).sort(newestFirst)

  const mailboxes = new Map(identities.map(({ connectionId, email }) => [connectionId, normalizeEmail(email)]))
  return { messages: messages.map(row => ({ row, actor: actorFor(row, mailboxes) })), draft }
}

const isProviderBornDraft = (row: MailboxMessage) => row.isDraft && row.folder === 'drafts' && !!row.providerMessageId

/** Providers also file unrelated drafts under a thread, so one of theirs joins only if it answers one of its mails. */
export function projectThreadJoiningDrafts(input: ProjectionInput): ThreadProjection {
  const projection = projectThread(input)
  const keys = new Set(projection.messages.flatMap(({ row }) => headerKey(row.rfcMessageId) ?? []))
  const pointsIntoThread = (draft: MailboxMessage) => answeredIds(draft).some(id => keys.has(headerKey(id) ?? ''))
  const rows = input.rows.filter(row => !isProviderBornDraft(row) || pointsIntoThread(row))
  if (rows.length === input.rows.length) return projection
  return { messages: projection.messages, draft: projectThread({ ...input, rows }).draft }
}
