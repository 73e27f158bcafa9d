import { createContext, use } from 'react'
import { useAccountScope } from '../connections/account-scope.ts'
import type { ConversationEmail, MailListState } from './inbox-email.ts'
import { specKey, type Split, type SplitList } from './split-rules.ts'
import { type ConversationPage, useConversationPages } from './windows/use-conversation-pages.ts'
import { FIRST_WINDOW } from './windows/window-bounds.ts'
import { useReportListReady, useWindowPosition } from './windows/window-position.ts'

export interface FirstWindows {
  find(list: SplitList): ConversationPage | null
}

const ConversationFirstWindowsContext = createContext<FirstWindows | null>(null)

/** Around the lists of the tabs, with the value of `useSplitFirstWindows`. */
export const ConversationFirstWindowsProvider = ConversationFirstWindowsContext.Provider

const IDLE: ConversationPage = {
  isRead: false,
  emails: [],
  offset: 0,
  total: 0,
  isLoading: false,
  error: null,
  refetch() {},
}

/** The top of every tab in one query, so that switching tabs waits for nothing. */
export function useSplitFirstWindows(splits: readonly Split[]): FirstWindows {
  const accountId = useAccountScope()
  // In the order of their keys, so that moving a tab doesn't read them all again.
  const lists = splits.map(split => ({ split, accountId })).sort((a, b) => specKey(a).localeCompare(specKey(b)))
  return { find: useConversationPages(lists, FIRST_WINDOW) }
}

/** The conversations of a tab under the selected account, a window at a time. */
export function useSplitEmails(split: Split, enabled = true): MailListState & { emails: readonly ConversationEmail[] } {
  const list = { split, accountId: useAccountScope() }
  const { bounds, setStart } = useWindowPosition(specKey(list))
  const firstWindows = use(ConversationFirstWindowsContext)
  const shared = enabled ? firstWindows?.find(list) : null
  const isFirst = bounds.start + bounds.size === FIRST_WINDOW.size
  const own = useConversationPages(enabled && !(shared && isFirst) ? [list] : [], bounds)(list)
  // While scrolling down, the first window stays until the list's own query has answered.
  const page = (shared && !own?.isRead && !own?.error ? shared : own) ?? IDLE

  const { emails, offset, isLoading, error, refetch } = page
  // The shared count is there sooner, which keeps the scroll height steady when the own window takes over.
  const total = Math.max(page.total, shared?.total ?? 0)
  const window = {
    offset,
    total,
    setStart,
    hasMore: false,
    loading: isLoading,
    error,
    loadedAt: null,
    loadMore: refetch,
  }
  const state = { emails, isLoading, error, retry: refetch, window }
  useReportListReady(state)
  return state
}
