/*
 * Fetches the moves through React Query and reduces the state of the query to a list, one status
 * and a retry.
 */
import { useQuery } from '@tanstack/react-query'
import { mapMovesSchema, MAX_MAP_MOVES, type Move } from '@zenqo/contracts/map-moves.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { useMemo } from 'react'

export interface MapMoves {
  moves: readonly Move[]
  status: 'loading' | 'ready' | 'error'
  retry(): void
}

/**
 * One shared array, so that `moves` keeps its identity while there is no data.
 */
const NO_MOVES: readonly Move[] = []

/** Only the server knows the moves. They are fetched when the map opens, and on a retry. */
export function useMapMoves(): MapMoves {
  const scope = useDashboardScope()
  const { data, isError, isPending, isFetching, refetch } = useQuery({
    queryKey: ['map-moves', scope?.userId, scope?.workspaceId],
    queryFn: ({ signal }) =>
      callServer(`/api/map/moves?limit=${MAX_MAP_MOVES}`, { scope, signal, schema: mapMovesSchema }),
    enabled: scope !== null,
    staleTime: 0,
    retry: false,
    refetchOnWindowFocus: false,
    refetchOnReconnect: false,
  })
  const settled = isError ? 'error' : 'ready'
  // Fetching is checked before the error, so a retry after a failure shows as loading. Without a
  // scope the query is disabled and stays pending, which is loading too.
  const status = isPending || isFetching ? 'loading' : settled
  return useMemo(
    () => ({ moves: data?.moves ?? NO_MOVES, status, retry: () => void refetch() }),
    [data, status, refetch],
  )
}
