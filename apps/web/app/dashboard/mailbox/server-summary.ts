import { ServerSummary } from '@zenqo/contracts/mail/summaries.ts'
import { systemTime } from '@zenqo/contracts/time.ts'
import { type DashboardScope, useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { readServer, type ResponseSchema } from '@zenqo/hooks/server/call-server.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { useOnline } from '@zenqo/hooks/use-online.ts'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'

const DEFAULT_REFRESH_MS = 30_000

export type SummaryStatus = 'offline' | 'loading' | 'error' | 'stale' | 'fresh'

export interface ServerSummaryOptions<Data> {
  name: string
  enabled: boolean
  load: (scope: DashboardScope, signal: AbortSignal) => Promise<ServerSummary<Data>>
  /** Any text whose change means that the summary is out of date. */
  refreshToken?: string
  refreshIntervalMs?: number
  /** How long an entry that nothing reads stays cached. Default: for ever. */
  gcTime?: number
}

/** Reads a summary of the scope's own, and calibrates the server clock with the response. */
export async function fetchServerSummary<Data>(
  url: string,
  scope: DashboardScope,
  signal: AbortSignal,
  schema: ResponseSchema<Data>,
): Promise<ServerSummary<Data>> {
  const requestedAt = systemTime.monotonic()
  const { response, summary } = await readServer(url, { signal }, async response => ({
    response,
    summary: ServerSummary.parse(await response.json()),
  })).catch((cause: unknown) => {
    signal.throwIfAborted()
    throw new Error('The latest summary is unavailable', { cause })
  })
  if (summary.userId !== scope.userId || summary.workspaceId !== scope.workspaceId) {
    throw new Error('The summary belongs to a different workspace')
  }
  if (!signal.aborted) scope.serverClock.observe(response.headers.get('date'), response.url, requestedAt)
  return { ...summary, data: schema.parse(summary.data) }
}

function statusOf(isOnline: boolean, hasData: boolean, hasFailed: boolean, isOutdated: boolean): SummaryStatus {
  if (!isOnline) return 'offline'
  if (!hasData) return hasFailed ? 'error' : 'loading'
  return hasFailed || isOutdated ? 'stale' : 'fresh'
}

/** A figure that only the server has: cached, polled, and loaded again when the user returns to the window. */
export function useServerSummary<Data>(options: ServerSummaryOptions<Data>) {
  const { name, enabled, load, refreshToken = '', refreshIntervalMs = DEFAULT_REFRESH_MS, gcTime = Infinity } = options
  const scope = useDashboardScope()
  const client = useQueryClient()
  const isOnline = useOnline()
  const isReconnecting = useLocalDb().status === 'reconnecting'
  const isActive = enabled && scope !== null && isOnline && !isReconnecting
  const key = JSON.stringify([scope?.userId, scope?.workspaceId, name])

  const { data, isError, isStale, isFetching, refetch } = useQuery({
    queryKey: ['server-summary', key],
    queryFn({ signal }) {
      if (!scope) throw new Error('A workspace session is required')
      return load(scope, signal)
    },
    enabled: isActive,
    staleTime: refreshIntervalMs,
    refetchInterval: refreshIntervalMs,
    refetchOnWindowFocus: true,
    retry: false,
    gcTime,
  })

  // The server clock is reset whenever the user leaves the window; a summary's response sets it again.
  const clock = isActive ? scope.serverClock : null
  useEffect(() => {
    if (!clock) return undefined
    const calibrate = () => {
      if (!document.hidden && !clock.hasSample()) void refetch({ cancelRefetch: false })
    }
    const controller = new AbortController()
    window.addEventListener('focus', calibrate, controller)
    document.addEventListener('visibilitychange', calibrate, controller)
    calibrate()
    return () => controller.abort()
  }, [clock, refetch])

  const seen = useRef({ key, refreshToken })
  useEffect(() => {
    const isOutdated = seen.current.key === key && seen.current.refreshToken !== refreshToken
    seen.current = { key, refreshToken }
    // A load that began before the change may not include it.
    const entry = { queryKey: ['server-summary', key] }
    if (isOutdated) void client.cancelQueries(entry).then(() => client.invalidateQueries(entry))
  }, [client, key, refreshToken])

  return {
    key,
    data: data?.data ?? null,
    asOf: data?.asOf ?? null,
    status: statusOf(isOnline, data !== undefined, isError, isStale || isFetching),
    /** Whether the last load failed; with data, the status then only says "stale". */
    hasFailed: isError,
    retry() {
      if (isActive) void refetch()
    },
  }
}
