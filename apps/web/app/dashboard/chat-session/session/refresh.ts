import type { CanonicalChatMessage } from '@zenqo/contracts/chat/messages.ts'
import { sleep } from '@zenqo/contracts/time.ts'
import { conversationRefused } from '../history/canonical-history.ts'
import type { ConversationUpdate, SessionCore, Thread } from './session-core.ts'

export const CANONICAL_REFRESH_DELAYS_MS = [0, 250, 500, 1000, 2000]

/** Reads the history after each delay, and yields what arrives, until the conversation is gone or the thread superseded. */
export async function* pollHistory(
  session: SessionCore,
  conversationId: string,
  { signal, isCurrent }: Pick<Thread, 'signal' | 'isCurrent'>,
  delaysMs: readonly number[],
): AsyncGenerator<CanonicalChatMessage[]> {
  for (const delayMs of delaysMs) {
    let messages
    try {
      if (delayMs > 0) await sleep(session.time, delayMs, signal)
      messages = await session.history.read(conversationId, { fresh: true, signal })
    } catch (error) {
      if (conversationRefused(error)) return
    }
    if (!isCurrent()) return
    if (messages) yield messages
  }
}

/** Replaces the open conversation's turns with the server's. While the chat is busy, the refresh is owed instead. */
export async function reconcileConversation(session: SessionCore): Promise<boolean> {
  const { conversationId } = session.state
  session.isRefreshOwed = session.isBusy
  if (session.isBusy || session.isClosed || !conversationId) return false
  // The chat becomes busy only through a new thread, which ends this poll.
  for await (const messages of pollHistory(
    session,
    conversationId,
    session.currentThread(),
    CANONICAL_REFRESH_DELAYS_MS,
  )) {
    session.showHistory(messages)
    return true
  }
  return false
}

const covers = (known: ConversationUpdate | null, update: ConversationUpdate) =>
  known?.conversationId === update.conversationId && known.at >= update.at

export function noteConversationUpdated(session: SessionCore, conversationId: string, updatedAt: string): void {
  const update = { conversationId, at: Date.parse(updatedAt) }
  if (Number.isNaN(update.at) || covers(session.lastNotedUpdate, update)) return
  session.lastNotedUpdate = update
  pickUpChanges(session)
}

/** Does the refresh that had to wait for an open or a turn, if there is one. */
export function catchUp(session: SessionCore): void {
  if (session.isRefreshOwed) void reconcileConversation(session)
  else pickUpChanges(session)
}

/** Refreshes once for each change that another window or device made to the open conversation. */
function pickUpChanges(session: SessionCore): void {
  const update = session.lastNotedUpdate
  if (!update || update.conversationId !== session.state.conversationId) return
  if (session.isBusy || session.settlingTurn) return
  const lastRead = session.history.lastReadUpdate(update.conversationId)
  if ((lastRead !== undefined && lastRead >= update.at) || covers(session.lastPickUp, update)) return
  session.lastPickUp = update
  void reconcileConversation(session)
}
