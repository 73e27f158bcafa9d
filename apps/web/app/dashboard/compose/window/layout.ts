import { useMediaQuery } from '@zenqo/ui/appearance/use-media-query.ts'

const NARROW_WINDOW_PX = 1000

export type ComposeLayout = 'docked' | 'maximized' | 'narrow'

export function useComposeLayout(maximized: boolean): ComposeLayout {
  const isNarrow = useMediaQuery(`(width < ${NARROW_WINDOW_PX}px)`)
  if (isNarrow) return 'narrow'
  return maximized ? 'maximized' : 'docked'
}
