import { useCallback, useSyncExternalStore } from 'react'

export const DARK_QUERY = '(prefers-color-scheme: dark)'
export const REDUCED_MOTION_QUERY = '(prefers-reduced-motion: reduce)'
export const REDUCED_TRANSPARENCY_QUERY = '(prefers-reduced-transparency: reduce)'

/** Whether the query holds now; false where the page has no media queries. */
export const matchesMedia = (query: string): boolean => mediaList(query)?.matches ?? false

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

const mediaList = (query: string) => globalThis.matchMedia?.(query)
