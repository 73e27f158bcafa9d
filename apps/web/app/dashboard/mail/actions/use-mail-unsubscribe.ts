import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useRef } from 'react'
import { requestUnsubscribe, runUnsubscribe } from './unsubscribe.ts'

/** Whether a mail's sender can be unsubscribed from, and the way to do it. A failed probe offers nothing. */
export function useMailUnsubscribe(messageId: string | null): { available: boolean; run(): Promise<void> } {
  const client = useQueryClient()
  const queryKey = ['mail-unsubscribe', messageId]
  const { data: target } = useQuery({
    queryKey,
    queryFn: messageId ? ({ signal }) => requestUnsubscribe(messageId, { signal }) : skipToken,
    staleTime: 0,
    refetchOnWindowFocus: false,
    retry: false,
  })
  const isBusy = useRef(false)
  return {
    available: target !== undefined && target.kind !== 'none' && target.kind !== 'done',
    async run() {
      if (!messageId || !target || isBusy.current) return
      isBusy.current = true
      client.setQueryData(queryKey, await runUnsubscribe(messageId, target))
      isBusy.current = false
    },
  }
}
