import { useLocalDb, useMailConnectionsForProjection } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { useEffect, useMemo, useRef } from 'react'
import { track } from '../../../telemetry/track.ts'
import { useMailConnections } from '../../mailbox/mail-connections.ts'
import { displayRows, normalizeEmail, projectThread } from '../../mailbox/thread-projection.ts'
import { type ThreadWindow, useMailboxThread } from '../../mailbox/use-mailbox-thread.ts'
import { useMessageBodies, useMessageBodyDemand } from '../../mailbox/use-message-body.ts'
import { useThreadSenders } from '../../mailbox/use-thread-senders.ts'
import { usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import { awaitsOtherBody, isSmallThread, unavailableThreadMessage } from './thread-state.ts'

export type ShownThread = ReturnType<typeof useShownThread>

const addressesOf = (mailboxes: readonly { email: string }[]): ReadonlySet<string> =>
  new Set(mailboxes.flatMap(({ email }) => normalizeEmail(email) ?? []))

function useOwnMailboxes() {
  const connections = useMailConnectionsForProjection()
  const sendable = useMailConnections()
  const identities = useMemo(
    () => connections.map(({ id, email, deactivatedAt }) => ({ connectionId: id, email, deactivatedAt })),
    [connections],
  )
  // Unlike `myEmails`, also those of accounts that the user has removed.
  const selfEmails = useMemo(() => addressesOf(identities), [identities])
  // The server's list alone is empty at first and lacks accounts that need a sign-in: replies would go to the user.
  const myEmails = useMemo(
    () => addressesOf([...sendable, ...identities.filter(({ deactivatedAt }) => !deactivatedAt)]),
    [sendable, identities],
  )
  return { identities, selfEmails, myEmails }
}

/**
 * What the reader shows of a thread. While the thread is being read, that is the opened message alone: the list has
 * usually prepared it, so it is on screen without waiting for a query.
 */
export function useShownThread(messageId: string) {
  const { status } = useLocalDb()
  const { identities, selfEmails, myEmails } = useOwnMailboxes()
  const thread = useMailboxThread(messageId, identities)
  const { snapshot } = useMessageBodies([messageId], 'opened')
  const all = thread.projection.messages
  useMessageBodyDemand(isSmallThread(all, messageId) ? all.map(({ row }) => row.id) : [], 'opened')

  const metadata = snapshot.rows.find(({ id }) => id === messageId)?.metadata
  const prepared = useMemo(() => {
    const { messages } = projectThread({ rows: displayRows(metadata ? [metadata] : []), seedId: messageId, identities })
    const window: ThreadWindow = { total: 1, seedIndex: 0, ids: new Map([[0, messageId]]), setStart() {} }
    return { messages, window }
  }, [metadata, messageId, identities])
  const isPrepared =
    prepared.messages.length > 0 && (thread.isLoading || (!thread.error && awaitsOtherBody(all, messageId, snapshot)))
  const { messages, window } = isPrepared ? prepared : { messages: all, window: thread.window }
  const open = messages.find(({ row }) => row.id === messageId)?.row ?? null
  const senders = useThreadSenders(messages.map(({ row }) => row.fromContactId))

  const hasFailed = thread.error !== null || status === 'error'
  const isSettled = status === 'open' && !thread.isLoading && !thread.acquiring
  const withoutMessage = hasFailed ? 'error' : 'empty'
  usePrimaryViewReady(open !== null || hasFailed || isSettled, open ? 'content' : withoutMessage)
  useScreenView(open !== null)

  return {
    ...thread,
    messageId,
    messages,
    window,
    open,
    isPrepared,
    /** The prepared message knows its conversation before the thread is read. */
    conversationId: thread.seed ? thread.conversationId : conversationOf(metadata?.['conversation_id']),
    snapshot,
    senders,
    selfEmails,
    myEmails,
    unavailableLine: unavailableThreadMessage(status, thread.seed, identities),
  }
}

const conversationOf = (value: unknown) => (typeof value === 'string' ? value : null)

function useScreenView(isShown: boolean) {
  const isTracked = useRef(false)
  useEffect(() => {
    if (!isShown || isTracked.current) return
    isTracked.current = true
    track('app:screen_view', { screen: 'thread' })
  }, [isShown])
}
