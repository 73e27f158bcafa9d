import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useEffect } from 'react'
import { z } from 'zod'
import { useAccountScope } from '../connections/account-scope.ts'
import { storedText } from '../../window/stored-text.ts'
import { ALL_MAIL_SPLIT, specKey, type Split, type SplitList } from './split-rules.ts'
import { conversationUnreadSql } from './windows/conversation-queries.ts'
import { useListNow } from './windows/use-expiry-refresh.ts'

const stored = storedText('localStorage', 'zenqo.inbox.unread-counts')
/** By scope and list. Shown while a count runs, also after a start, so that no tab moves when its number comes. */
const lastUnreadCounts = new Map(parseJsonAs(z.array(z.tuple([z.string(), z.int()])), stored.read()))

/** For each list, how many conversations have unread mail; 0 while that is unknown. */
export function useConversationUnreadCounts(lists: readonly SplitList[], enabled: boolean): readonly number[] {
  const scope = useDashboardScope()
  const isActive = enabled && lists.length > 0
  const [now] = useListNow(isActive)
  const keys = lists.map(list => `${scope?.userId}:${scope?.workspaceId}:${specKey(list)}`)
  const { data } = useRows(
    given => (isActive ? conversationUnreadSql(lists, given, new Date(now).toISOString()) : null),
    {
      acquisitions: tableAcquisitions('mail_threads'),
      transform: ([row]) => row?.counts.map((count, index) => ({ key: keys[index]!, count })) ?? [],
      isEmpty: () => false,
    },
  )
  useEffect(() => {
    if (data.every(({ key, count }) => lastUnreadCounts.get(key) === count)) return
    for (const { key, count } of data) lastUnreadCounts.set(key, count)
    stored.write(JSON.stringify([...lastUnreadCounts]))
  }, [data])
  return isActive ? keys.map((key, index) => data[index]?.count ?? lastUnreadCounts.get(key) ?? 0) : []
}

export function useSplitUnreadCounts(splits: readonly Split[], enabled: boolean): readonly number[] {
  const accountId = useAccountScope()
  return useConversationUnreadCounts(
    splits.map(split => ({ split, accountId })),
    enabled,
  )
}

export function useAccountUnreadCounts(connectionIds: readonly string[], enabled: boolean) {
  const lists = [null, ...connectionIds].map(accountId => ({ split: ALL_MAIL_SPLIT, accountId }))
  const [all = 0, ...counts] = useConversationUnreadCounts(lists, enabled)
  return { all, byAccount: new Map(connectionIds.map((id, index) => [id, counts[index] ?? 0])) }
}
