import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { useEffect, useState, type ReactNode } from 'react'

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

/** Remembers the server's answers for the views below, as long as the window's lease on the workspace lasts. */
export function HttpQueryProvider({ children }: { children: ReactNode }) {
  const { lease } = useLease()
  const [held, hold] = useState(() => ({ lease, client: createClient() }))
  if (held.lease !== lease) hold({ lease, client: createClient() })
  const { client } = held
  useEffect(() => () => client.clear(), [client])
  return <QueryClientProvider client={client}>{children}</QueryClientProvider>
}
