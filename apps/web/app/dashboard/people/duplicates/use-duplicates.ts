import { type QueryClient, useQueryClient } from '@tanstack/react-query'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { useSyncExternalStore } from 'react'
import { toast } from 'sonner'
import { correctHandle, correctionFailureMessage, decideComparison, setContactArchive } from '../identity-handles.ts'
import { createDuplicatesStore, type DuplicatesStore } from './duplicates-store.ts'

let bound: { key: string; cache: QueryClient; store: DuplicatesStore } | null = null

/** The lists and the rail's panel share one store, which another account or workspace replaces. */
function storeFor(scope: AccountScope, cache: QueryClient): DuplicatesStore {
  const key = `${scope.userId}:${scope.workspaceId}`
  if (bound?.key === key && bound.cache === cache) return bound.store
  const store = createDuplicatesStore(
    {
      decide: (decision, handle) => decideComparison(cache, scope, decision, handle),
      correct: correction => correctHandle(cache, scope, correction),
      archive: (contactId, action) => setContactArchive(scope, contactId, action),
    },
    kind => (kind === 'conflict' ? toast : toast.error)(correctionFailureMessage(kind)),
  )
  bound = { key, cache, store }
  return store
}

export function useDuplicates() {
  const scope = useDashboardScope()
  const cache = useQueryClient()
  if (!scope) throw new Error('useDuplicates must be used within the dashboard')
  const store = storeFor(scope, cache)
  return { store, ...useSyncExternalStore(store.subscribe, store.getState) }
}
