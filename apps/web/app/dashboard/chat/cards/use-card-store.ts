import { systemTime } from '@zenqo/contracts/time.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useEffect, useLayoutEffect, useState, useSyncExternalStore } from 'react'
import { createCardServer, type CardServer } from './card-server.ts'
import type { CardStore } from './card-store.ts'

/** Keeps one store for the life of a card, and hands it each new part. */
export function useCardStore<Part, Store extends CardStore<Part, unknown>>(
  part: Part,
  create: (part: Part, server: CardServer) => Store,
) {
  const scope = useDashboardScope()
  const [store] = useState(() => create(part, createCardServer(scope, systemTime)))
  useLayoutEffect(() => store.receive(part), [store, part])
  const state = useSyncExternalStore(store.subscribe, store.getState) as ReturnType<Store['getState']>
  return [state, store] as const
}

/** Polls while there is a `key`, and starts over when it changes. A hidden card doesn't poll. */
export function useFollowing(key: string | null, follow: (signal: AbortSignal) => Promise<void>): void {
  useEffect(() => {
    if (key === null) return
    const controller = new AbortController()
    void follow(controller.signal)
    return () => controller.abort()
  }, [key, follow])
}
