import { useEffect, useEffectEvent } from 'react'
import { usePathname } from '../../navigation/router.ts'
import { matchPath } from './match-path.ts'
import { pages } from './pages.ts'

/** Loads the page that the dashboard begins with while the database opens. */
export function PreloadFirstPage() {
  const path = usePathname()
  const preload = useEffectEvent(() => matchPath(path)?.Component.preload())
  useEffect(() => {
    preload()
    prepareText()
  }, [])
  return null
}

/** The first use of a typeface, and of the calendar's rules, takes longer than drawing a page. */
function prepareText() {
  const style = getComputedStyle(document.documentElement)
  for (const face of ['--font-sans', '--font-display']) {
    document.fonts.load(`1em ${style.getPropertyValue(face)}`).catch(() => {})
  }
  new Intl.DateTimeFormat('en-US', { dateStyle: 'full', timeStyle: 'long' }).format()
}

/** Loads the pages that the user may go to, so that each opens at once. */
export function PreloadOtherPages() {
  useEffect(() => {
    const waiting = requestIdleCallback(() => Object.values(pages).forEach(page => page.preload()))
    return () => cancelIdleCallback(waiting)
  }, [])
  return null
}
