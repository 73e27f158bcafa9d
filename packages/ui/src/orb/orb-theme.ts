import { useLayoutEffect, useState, type RefObject } from 'react'
import { DARK_QUERY, matchesMedia } from '../appearance/media-query.ts'

export type OrbTheme = 'auto' | 'dark' | 'light'

const THEMED = '[data-theme], .dark, .light'

/** Whether the elements around this one declare a dark theme (true) or a light one (false), if they declare any. */
export function ancestorTheme(element: Element): boolean | undefined {
  const themed = element.closest(THEMED)
  if (!themed) return undefined
  return (themed.getAttribute('data-theme') ?? (themed.classList.contains('light') ? 'light' : 'dark')) !== 'light'
}

/** Dark also where the page has no media queries. */
export const systemDark = (): boolean => !globalThis.matchMedia || matchesMedia(DARK_QUERY)

/** Whether the orb in `host` is drawn for a dark surface, kept current. */
export function useResolvedDark(theme: OrbTheme, host: RefObject<Element | null>): boolean {
  const [surroundingsAreDark, setSurroundingsAreDark] = useState(true)

  useLayoutEffect(() => {
    const element = host.current
    if (theme !== 'auto' || !element) return
    const resolve = () => setSurroundingsAreDark(ancestorTheme(element) ?? systemDark())
    resolve()
    const observer = new MutationObserver(resolve)
    for (let above: Element | null = element; above; above = above.parentElement) {
      observer.observe(above, { attributeFilter: ['class', 'data-theme'] })
    }
    const system = globalThis.matchMedia?.(DARK_QUERY)
    system?.addEventListener('change', resolve)
    return () => {
      observer.disconnect()
      system?.removeEventListener('change', resolve)
    }
  }, [theme, host])

  return theme === 'auto' ? surroundingsAreDark : theme === 'dark'
}
