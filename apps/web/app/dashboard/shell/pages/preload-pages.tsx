import { useEffect, useEffectEvent } from 'react'
import { loadComposeWindows } from '../../compose/load-windows.ts'
import { usePathname } from '../../navigation/router.ts'
import { preloadPanels } from '../rail/panel-registry.ts'
import { matchPath } from './match-path.ts'
import { pages } from './pages.ts'

/** Loads the page that the dashboard begins with while the database opens. */
export function PreloadFirstPage() {
  const path = usePathname()
  const preload = useEffectEvent(() => matchPath(path)?.Component.preload())
  useEffect(() => void preload(), [])
  return null
}

/**
 * Loads the pages that the user may go to, the panels that a hover shows and the mail composer, so that each opens at
 * once. A composer that still loads would miss the first letters after ⌘N, and the others can name somebody else.
 */
export function PreloadOtherPages() {
  useEffect(() => {
    const waiting = requestIdleCallback(() => {
      loadComposeWindows().catch(() => {})
      Object.values(pages).forEach(page => page.preload())
      preloadPanels('profile', 'company', 'task')
    })
    return () => cancelIdleCallback(waiting)
  }, [])
  return null
}
