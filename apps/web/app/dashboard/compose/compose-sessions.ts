import type { InviteEvent } from '@zenqo/contracts/chat/ask.ts'
import { createObservable } from '@zenqo/contracts/observable.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { useSyncExternalStore } from 'react'
import type { ComposeChannel, ComposeInitial } from './core/compose-initial.ts'
import { keepTypeAhead } from './type-ahead.ts'

export const MAX_DRAFT_PILLS = 3

export interface AskInvite {
  askId: string
  actionHash: string
  nonce: string
  event: InviteEvent
}

export interface ComposeRequest {
  /** Requests with the same key share one session. */
  key?: string
  initial?: ComposeInitial
  contactId?: string
  channel?: ComposeChannel
  seed?: { toEmail?: string; subject: string; body: string }
  ask?: { askId: string; drafts: readonly string[] }
  invite?: AskInvite
  onSent?: () => void
}

/** "holding": a send waits for its undo; "discarding": a discard does; "closing": the window must save and end. */
export type ComposePhase = 'open' | 'minimized' | 'holding' | 'discarding' | 'closing'

/** What a minimised draft's pill shows. */
export interface SessionMeta {
  title: string
  photoUrl: string | null
  /** Colours a person's avatar. */
  seed: string | null
  person: boolean
  tone: 'draft' | 'device' | 'failed'
}

export interface ComposeSession {
  id: string
  key: string
  request: ComposeRequest
  phase: ComposePhase
  maximized: boolean
  /** How often it was opened again while it was open. Each time, its window takes the focus. */
  recalls: number
  meta: SessionMeta
  /** The draft in its window. A new message has none until its composer exists. */
  draftId: string | undefined
}

export const NEW_MESSAGE_META: SessionMeta = {
  title: 'New message',
  photoUrl: null,
  seed: null,
  person: false,
  tone: 'draft',
}

/** In the order in which they were first opened. At most one is open. */
const sessions = createObservable<readonly ComposeSession[]>([])
let lastNumber = 0

export const composeSessions = sessions.getState
export const useComposeSessions = () => useSyncExternalStore(sessions.subscribe, composeSessions)

export const draftComposeKey = ({ userId, workspaceId }: AccountScope, draftId: string) =>
  `draft:${userId}:${workspaceId}:${draftId}`

export const askComposeKey = ({ userId, workspaceId }: AccountScope, askId: string) =>
  `ask:${userId}:${workspaceId}:${askId}`

function requestKey({ key, initial, contactId, seed }: ComposeRequest): string | undefined {
  if (key) return key
  if (initial?.draftId) return `draft:${initial.draftId}`
  return contactId && !seed ? `contact:${contactId}` : undefined
}

const find = (id: string) => composeSessions().find(session => session.id === id)
const findDraft = (draftId: string | undefined) =>
  draftId === undefined ? undefined : composeSessions().find(session => session.draftId === draftId)

const inPhase = (session: ComposeSession, phase: ComposePhase): ComposeSession => ({
  ...session,
  phase,
  maximized: phase === 'open' && session.maximized,
})

const closeIfOpen = (session: ComposeSession) => (session.phase === 'open' ? inPhase(session, 'closing') : session)

function update(
  id: string,
  change: (session: ComposeSession) => ComposeSession,
  others = (other: ComposeSession) => other,
) {
  if (find(id))
    sessions.setState(composeSessions().map(session => (session.id === id ? change(session) : others(session))))
}

export const restoreCompose = (id: string) => update(id, session => inPhase(session, 'open'), closeIfOpen)

/** A draft that is being sent, deleted or saved is not opened again. */
function bringForward({ id, phase }: ComposeSession): string {
  if (phase === 'open') update(id, session => ({ ...session, recalls: session.recalls + 1 }))
  if (phase === 'minimized') restoreCompose(id)
  return id
}

/** Returns whether a window holds the draft. That window comes forward. */
export function showDraftWindow(draftId: string): boolean {
  const known = findDraft(draftId)
  if (known) bringForward(known)
  return known !== undefined
}

/** Lets the draft's window save and end, unless it is sending or deleting the draft. */
export function closeDraftWindow(draftId: string): void {
  const known = findDraft(draftId)
  if (known?.phase === 'open' || known?.phase === 'minimized') setComposePhase(known.id, 'closing')
}

/** Returns the session's id. */
export function openCompose(request: ComposeRequest = {}): string {
  const key = requestKey(request)
  const draftId = request.initial?.draftId
  // To a person, another mail can be written while the last one is being sent or deleted.
  const isForPerson = !request.key && !draftId
  const isWritten = ({ phase }: ComposeSession) => phase === 'open' || phase === 'minimized'
  const known =
    composeSessions().find(session => session.key === key && (!isForPerson || isWritten(session))) ?? findDraft(draftId)
  if (known) return bringForward(known)
  // A saved draft is read before it is written on.
  if (!draftId) keepTypeAhead()
  const id = `compose-${++lastNumber}`
  const session: ComposeSession = {
    id,
    key: key ?? id,
    request,
    phase: 'open',
    maximized: false,
    recalls: 0,
    meta: NEW_MESSAGE_META,
    draftId,
  }
  sessions.setState([...composeSessions().map(closeIfOpen), session])
  return id
}

/** Opens a draft by its id alone, to write on it at once. Its composer reads the rest. */
export function openStoredDraft(draftId: string): void {
  if (showDraftWindow(draftId)) return
  // Else a text that is being written elsewhere would keep the keyboard, and take the words that are meant for the draft.
  keepTypeAhead()
  openCompose({ initial: { mode: 'edit-draft', draftId } })
}

/** One pill too many closes the oldest. */
export function minimizeCompose(id: string): void {
  const pills = composeSessions().filter(session => session.phase === 'minimized' || session.id === id)
  const evicted = pills.length > MAX_DRAFT_PILLS ? pills[0] : undefined
  update(
    id,
    session => inPhase(session, 'minimized'),
    other => (other === evicted ? inPhase(other, 'closing') : other),
  )
}

export const setComposePhase = (id: string, phase: ComposePhase) => update(id, session => inPhase(session, phase))

export const setComposeMaximized = (id: string, maximized: boolean) =>
  update(id, session => ({ ...session, maximized }))

export function setComposeMeta(id: string, meta: SessionMeta): void {
  const known = find(id)?.meta
  const fields = Object.keys(meta) as (keyof SessionMeta)[]
  if (fields.some(field => known?.[field] !== meta[field])) update(id, session => ({ ...session, meta }))
}

export function setComposeDraft(id: string, draftId: string): void {
  if (find(id)?.draftId !== draftId) update(id, session => ({ ...session, draftId }))
}

export function endCompose(id: string): void {
  if (find(id)) sessions.setState(composeSessions().filter(session => session.id !== id))
}

/** Drops every session without saving, as after a sign-out. */
export const resetCompose = (): void => sessions.setState([])

export function pillSessions(list: readonly ComposeSession[]) {
  const minimized = list.filter(({ phase }) => phase === 'minimized')
  return { shown: minimized.slice(-MAX_DRAFT_PILLS), overflow: minimized.slice(0, -MAX_DRAFT_PILLS) }
}
