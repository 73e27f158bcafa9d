import { type AskMessagePreview, type InviteEvent, inviteEventSchema, type WireAsk } from '@zenqo/contracts/chat/ask.ts'
import { chatComposerHandoffSchema, type ComposerHandoff } from '@zenqo/contracts/chat/composer-handoff.ts'
import type { Stop } from '@zenqo/contracts/time.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { isOwnedBy } from './sending/chat-composer.ts'
import { type AskInvite, type ComposeSession, useComposeSessions } from './compose-sessions.ts'
import { askPath, chatDraftPath } from './server/paths.ts'

export const ASK_OPEN_FAILED = 'The message could not be opened. Please try again.'

/** Null when the ask is no longer open or can't be read; callers treat both alike. */
async function readOpenAsk(askId: string, query: string): Promise<WireAsk | null> {
  const answer = await callServer<{ ask?: WireAsk } | null>(`${askPath(askId)}?${query}`).catch(() => null)
  return answer?.ask?.id === askId && answer.ask.state === 'open' ? answer.ask : null
}

export async function askMessages(askId: string): Promise<AskMessagePreview[] | null> {
  const ask = await readOpenAsk(askId, 'messages=summary')
  return ask && (ask.messagePreviews ?? [])
}

export const inviteEventOf = (value: unknown): InviteEvent | null => inviteEventSchema.safeParse(value).data ?? null

export async function askInvite(askId: string): Promise<AskInvite | null> {
  const ask = await readOpenAsk(askId, 'messages=none&event=full')
  const event = inviteEventOf(ask?.event)
  if (!event || typeof ask?.actionHash !== 'string' || typeof ask.nonce !== 'string') return null
  return { askId, actionHash: ask.actionHash, nonce: ask.nonce, event }
}

/** Why an invitation can't be sent any more as it is, or null. */
export const startIssue = ({ startIso }: Pick<InviteEvent, 'startIso'>, now: number) =>
  Date.parse(startIso) > now ? null : 'The start has passed.'

/** Why a message can't be sent as it is, or null. */
export function messageIssue({ channel, to, subject, replyTo }: AskMessagePreview): string | null {
  if (channel !== 'email') return null
  if (to.length === 0) return 'At least one recipient is required.'
  return subject?.trim() || replyTo ? null : 'Subject is required.'
}

interface AskDraftRef {
  askId: string
  draftId: string
  revision: number
  owner: AccountScope
}

/** The hand-off of exactly that revision, or null. */
export async function openAskDraft({ askId, draftId, revision, owner }: AskDraftRef): Promise<ComposerHandoff | null> {
  const answer = await callServer<{ handoff?: unknown } | null>(`${chatDraftPath(draftId)}/composer`, {
    body: { askId, expectedRevision: revision },
  }).catch(() => null)
  const handoff = chatComposerHandoffSchema.safeParse(answer?.handoff).data
  if (handoff?.askId !== askId || !isOwnedBy(handoff, owner)) return null
  return handoff.draft.draftId === draftId && handoff.draft.revision === revision ? handoff : null
}

/** The hand-off of the draft as the ask has it now, or null. With `after`, only of a later revision than that. */
export async function openNewestAskDraft(
  { askId, draftId, owner }: Omit<AskDraftRef, 'revision'>,
  after = -1,
): Promise<ComposerHandoff | null> {
  const messages = await askMessages(askId)
  const revision = messages?.find(message => message.draftId === draftId)?.revision ?? -1
  return revision > after ? openAskDraft({ askId, draftId, revision, owner }) : null
}

const refreshers = new Set<{ id: string; refresh: () => void }>()

/** A window registers here, by its ask or its draft, to load that again when the assistant may have changed it. */
export function onAskComposerRefresh(id: string, refresh: () => void): Stop {
  const entry = { id, refresh }
  refreshers.add(entry)
  return () => void refreshers.delete(entry)
}

export function refreshAskComposer(id: string): void {
  for (const entry of refreshers) if (entry.id === id) entry.refresh()
}

export const askIdOf = ({ request }: ComposeSession) =>
  request.ask?.askId ?? request.invite?.askId ?? request.initial?.chatHandoff?.askId

export const useAskComposerOpen = (askId: string | null | undefined): boolean =>
  useComposeSessions().some(
    session => (session.phase === 'open' || session.phase === 'minimized') && !!askId && askIdOf(session) === askId,
  )
