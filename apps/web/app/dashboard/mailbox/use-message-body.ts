import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { useStable } from '@zenqo/hooks/live-read/use-stable.ts'
import { useOnline } from '@zenqo/hooks/use-online.ts'
import { useCallback, useEffect, useMemo, useSyncExternalStore } from 'react'
import { bodyStatus, type MessageBodyOptions } from './body-status.ts'
import { type ContentRepository, contentRepositoryFor } from './content-repository.ts'
import { type BodyPriority, EMPTY_CONTENT } from './message-content.ts'

export const OFFLINE_BODY_LINE = "You're offline. This message will open when you're back."

const NO_REPOSITORY = { subscribe: () => () => {}, getSnapshot: () => EMPTY_CONTENT }

/** Null while the database can't be read. */
export function useContentRepository(): ContentRepository | null {
  const scope = useDashboardScope()
  const { lease, canRead } = useLease()
  return useMemo(
    () => (scope && lease && canRead ? contentRepositoryFor(lease.db, scope) : null),
    [scope, lease, canRead],
  )
}

/** Has these bodies read and fetched while the caller is shown, without rendering it again when they arrive. */
export function useMessageBodyDemand(ids: readonly string[], priority: BodyPriority = 'selected') {
  const repository = useContentRepository()
  const wanted = useStable([...new Set(ids)].sort().join(), ids)
  // Closing one demand and opening the next fall into the same pass, so running fetches go on.
  useEffect(() => repository?.watch(wanted, priority).close, [repository, wanted, priority])
  return repository
}

export function useMessageBodies(ids: readonly string[], priority: BodyPriority = 'selected') {
  const repository = useMessageBodyDemand(ids, priority)
  const { subscribe, getSnapshot } = repository ?? NO_REPOSITORY
  return { repository, snapshot: useSyncExternalStore(subscribe, getSnapshot) }
}

/** One message's body, fetched when the mirror lacks it. A failure is retried when the network returns. */
export function useMessageBody(options: MessageBodyOptions) {
  const { messageId, hasBody = false } = options
  const { repository, snapshot } = useMessageBodies(messageId && !hasBody ? [messageId] : [])
  const { status, errorMessage } = bodyStatus(snapshot, options)
  const retry = useCallback(() => void (messageId && repository?.retry(messageId)), [repository, messageId])

  const hasFailed = status === 'failure'
  useEffect(() => {
    if (!hasFailed) return undefined
    window.addEventListener('online', retry)
    return () => window.removeEventListener('online', retry)
  }, [hasFailed, retry])

  const offline = !useOnline() && hasFailed
  return {
    status,
    isFetching: status === 'body-unresolved',
    errorMessage: offline ? OFFLINE_BODY_LINE : errorMessage,
    offline,
    retry,
    row: snapshot.rows.find(({ id }) => id === messageId),
  }
}
