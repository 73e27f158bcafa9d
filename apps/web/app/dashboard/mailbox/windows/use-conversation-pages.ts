import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useIdentityAcquisition } from '@zenqo/hooks/records/use-identity-acquisition.ts'
import type { ConversationEmail } from '../inbox-email.ts'
import { specKey, type SplitList } from '../split-rules.ts'
import { conversationTotalsSql, conversationWindowsSql, rowToConversationEmail } from './conversation-queries.ts'
import { useConversationSlices } from './use-conversation-slices.ts'
import { useExpiryRefresh, useListNow } from './use-expiry-refresh.ts'
import { type WindowBounds, windowTotal } from './window-bounds.ts'

const NO_EMAILS: readonly ConversationEmail[] = []

export interface ConversationPage {
  /** Whether the query has answered. */
  isRead: boolean
  emails: readonly ConversationEmail[]
  offset: number
  total: number
  isLoading: boolean
  error: Error | null
  refetch(): void
}

/** Reads the same window of several lists in one query. Returns the lookup of a list's page, null for other lists. */
export function useConversationPages(given: readonly SplitList[], bounds: WindowBounds) {
  const byKey = new Map(given.map(list => [specKey(list), list]))
  const keys = [...byKey.keys()]
  const lists = [...byKey.values()]
  const isActive = lists.length > 0
  const [now, setNow] = useListNow(isActive)
  const nowIso = new Date(now).toISOString()
  // The key leaves out the offset and the time, so that the rows stay while those change.
  const window = { key: keys.join(), offset: bounds.start }

  const slices = useConversationSlices(isActive)
  const pages = useRows(scope => (isActive ? conversationWindowsSql(lists, scope, nowIso, bounds) : null), {
    acquisitions: slices.acquisitions,
    window,
    transform: ([row]) => row?.pages.map(page => page.map(rowToConversationEmail)) ?? [],
  })
  const isRead = isActive && pages.data.length > 0
  const [counted] = useRows(scope => (isRead ? conversationTotalsSql(lists, scope, nowIso) : null), { window }).data
  useExpiryRefresh(isActive, counted?.next_expiry?.getTime() ?? null, now, setNow)

  const isAcquiring = slices.isPending || pages.isAcquiring
  // The rest of the table, once the first screen has its rows.
  const rest = useIdentityAcquisition('mail_threads', isRead && !isAcquiring ? { kind: 'page' } : null, true)

  return (list: SplitList): ConversationPage | null => {
    const index = keys.indexOf(specKey(list))
    if (index < 0) return null
    const emails = pages.data[index] ?? NO_EMAILS
    const shownOffset = pages.windowOffset ?? 0
    const total = windowTotal(shownOffset, emails.length, counted?.totals[index])
    const error = pages.error ?? rest.error
    return {
      isRead,
      emails,
      offset: shownOffset,
      total,
      isLoading: !error && (pages.isLoading || (total === 0 && isAcquiring)),
      error,
      refetch() {
        if (rest.error) rest.retry()
        void pages.refetch()
      },
    }
  }
}
