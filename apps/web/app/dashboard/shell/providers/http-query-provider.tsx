import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { type Lease, useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { useEffect, useRef, useState, type ReactNode } from 'react'

const UNUSED_LIFETIME_MS = 60_000

const createClient = () =>
  new QueryClient({
    defaultOptions: {
      // By default the library pauses while the browser is offline, and a screen would load forever instead of failing.
      mutations: { networkMode: 'always' },
      queries: {
        networkMode: 'always',
        retry: false,
        gcTime: UNUSED_LIFETIME_MS,
        staleTime: Number.POSITIVE_INFINITY,
        refetchOnWindowFocus: false,
        refetchOnReconnect: false,
      },
    },
  })

/** Remembers the server's answers for the views below. What is older than the present lease on the workspace is out of date. */
export function HttpQueryProvider({ children }: { children: ReactNode }) {
  const { lease, canRead } = useLease()
  const db = lease?.db
  const [held, hold] = useState(() => ({ db, client: createClient() }))
  if (held.db !== db) hold({ db, client: createClient() })
  const { client } = held
  useEffect(() => () => client.clear(), [client])

  const firstLease = useRef<Lease | null>(null)
  useEffect(() => {
    if (!lease || !canRead) return
    if (firstLease.current?.db !== lease.db) firstLease.current = lease
    else if (firstLease.current !== lease) void client.invalidateQueries()
  }, [client, lease, canRead])
  return <QueryClientProvider client={client}>{children}</QueryClientProvider>
}
