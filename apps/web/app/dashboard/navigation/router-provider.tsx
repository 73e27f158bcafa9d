import { useEffect, useLayoutEffect, useMemo, useState, useSyncExternalStore, type ReactNode } from 'react'
import { sectionOf } from './location.ts'
import { RouteStateRegistryContext } from './route-state.ts'
import { createRouteStateRegistry } from './route-state/route-state-registry.ts'
import { LocalRouteContext, type LocalRouter } from './router.ts'
import { followPlainLinks } from './routing/follow-plain-links.ts'
import { createRouter, type NavigateExternal } from './routing/router.ts'
import { useSectionPerf } from './routing/use-section-perf.ts'

export interface LocalRouterProviderProps {
  /** Where a window begins that was opened at no page of the dashboard. Read once. */
  defaultPath?: string
  /** Gets every address that is no page of the dashboard. Default: the document goes there. Read once. */
  navigateExternal?: NavigateExternal
  children: ReactNode
}

/** Gives the views below a place to be at, and the way to others. */
export function LocalRouterProvider({
  defaultPath,
  navigateExternal = leaveDocument,
  children,
}: LocalRouterProviderProps) {
  const [registry] = useState(createRouteStateRegistry)
  const [router] = useState(() => createRouter({ registry, defaultPath, navigateExternal }))
  const entry = useSyncExternalStore(router.subscribe, router.getEntry)

  useEffect(() => {
    const stops = [router.start(), followPlainLinks(router.push)]
    return () => stops.forEach(stop => stop())
  }, [router])
  const recordNavigation = useSectionPerf({ section: 'dashboard' })
  useEffect(() => {
    let from = sectionOf(router.getEntry().path)
    return router.subscribe(() => {
      const to = sectionOf(router.getEntry().path)
      if (to !== from) recordNavigation({ kind: 'section-nav', from, to })
      from = to
    })
  }, [router, recordNavigation])
  // The views below have registered what they remember by now.
  useLayoutEffect(() => router.arrive(entry), [router, entry])

  const { key, path, search, hash } = entry
  const value = useMemo(
    (): LocalRouter => ({
      key,
      path,
      search,
      hash,
      push: router.push,
      replace: router.replace,
      back: () => history.back(),
      forward: () => history.forward(),
    }),
    [router, key, path, search, hash],
  )
  return (
    <RouteStateRegistryContext value={registry}>
      <LocalRouteContext value={value}>{children}</LocalRouteContext>
    </RouteStateRegistryContext>
  )
}

function leaveDocument(href: string, replace: boolean) {
  if (replace) location.replace(href)
  else location.assign(href)
}
