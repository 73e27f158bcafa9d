import { createContext, use, useMemo } from 'react'
import type { Location } from './location.ts'
import type { NavigateOptions } from './routing/router.ts'

/** Where a view is, and how it goes elsewhere. */
export interface LocalRouter extends Location {
  /** Another one for each visit. */
  key: string
  push(href: string, options?: NavigateOptions): void
  replace(href: string, options?: NavigateOptions): void
  back(): void
  forward(): void
}

/** A page that is kept while it is hidden goes on seeing the place that it was at. */
export const LocalRouteContext = createContext<LocalRouter | null>(null)

export function useLocalRouter(): LocalRouter {
  const router = use(LocalRouteContext)
  if (!router) throw new Error('The local router provider is missing')
  return router
}

export const usePathname = (): string => useLocalRouter().path

export function useSearchParams(): URLSearchParams {
  const { search } = useLocalRouter()
  return useMemo(() => new URLSearchParams(search), [search])
}

/** What a page's address says in the places that its route leaves open: one segment, or all that remain. */
export type MatchedParams = Readonly<Record<string, string | readonly string[]>>

const NO_PARAMS: MatchedParams = {}
export const MatchedParamsContext = createContext(NO_PARAMS)
export const useMatchedParams = (): MatchedParams => use(MatchedParamsContext)

/** The segment of that name. */
export function useParam(name: string): string {
  const value = useMatchedParams()[name]
  if (typeof value !== 'string') throw new Error(`The route has no parameter ${name}`)
  return value
}
