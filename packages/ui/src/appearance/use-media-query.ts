import { useCallback, useSyncExternalStore } from 'react'
import { matchesMedia, mediaList } from './media-query.ts'

/** Whether the query holds, kept current. */
export function useMediaQuery(query: string): boolean {
  const subscribe = useCallback(
    (notify: () => void) => {
      const list = mediaList(query)
      list?.addEventListener('change', notify)
      return () => list?.removeEventListener('change', notify)
    },
    [query],
  )
  return useSyncExternalStore(subscribe, () => matchesMedia(query))
}
