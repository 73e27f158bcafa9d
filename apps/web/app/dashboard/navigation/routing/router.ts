import type { Stop } from '@zenqo/contracts/time.ts'
import type { RouteSnapshot, RouteStateRegistry } from '../route-state/route-state-registry.ts'
import { createLocalHistoryEntry, type HistoryEntry, readLocalHistoryEntry } from './history-entry.ts'
import { addressOf, canonicalPath, isShellPath, type Location, parseHref, sectionOf, type Target } from '../location.ts'
import { createRouteMemory } from './route-memory.ts'

export interface NavigateOptions {
  /** Whether the element that the address names is scrolled into view. Default: true. */
  scroll?: boolean
}

/** Goes to an address that is no page of the dashboard. */
export type NavigateExternal = (href: string, replace: boolean) => void

export interface RouterOptions {
  registry: RouteStateRegistry
  /** Where a window begins that was opened at no page of the dashboard. */
  defaultPath?: string | undefined
  navigateExternal: NavigateExternal
}

/** Moves the dashboard from place to place within one document, along the window's own history. */
export interface Router {
  getEntry(): HistoryEntry
  subscribe(listener: () => void): Stop
  push(href: string, options?: NavigateOptions): void
  /** Without a new entry in the history. */
  replace(href: string, options?: NavigateOptions): void
  /** To call when the views of an entry are on screen: those that were there before get back what they showed. */
  arrive(at: HistoryEntry): void
  /** Takes the window's history over. */
  start(): Stop
}

export function createRouter({ registry, defaultPath, navigateExternal }: RouterOptions): Router {
  const memory = createRouteMemory(registry)
  const listeners = new Set<() => void>()
  let entry = firstEntry(defaultPath)
  let arriving: { snapshot: RouteSnapshot | null; scroll: boolean } | null = null

  function show(next: HistoryEntry, { snapshot = null, scroll }: { snapshot?: RouteSnapshot | null; scroll: boolean }) {
    arriving = { snapshot, scroll }
    entry = next
    for (const listener of listeners) listener()
  }

  function navigate(href: string, replace: boolean, { scroll = true }: NavigateOptions = {}) {
    const target = parseHref(href, location.href)
    if (!target) return
    if (!target.isLocal || !isShellPath(target.path)) return navigateExternal(target.href, replace)

    registry.clearRestore()
    memory.leave(entry)
    const next = replace ? { ...entry, ...placeOf(target), restored: false } : entryFor(target)
    try {
      if (replace) history.replaceState(next, '', addressOf(next))
      else history.pushState(next, '', addressOf(next))
    } catch {
      return navigateExternal(target.href, replace)
    }
    const isElsewhere = next.path !== entry.path || next.hash !== entry.hash
    show(next, { scroll: scroll && (!replace || isElsewhere) })
  }

  /** Opening a section from another one returns to where the user left it. */
  function entryFor(target: Target): HistoryEntry {
    const section = sectionOf(target.path)
    const isRoot = addressOf(target) === `/dashboard/${section}`
    const left = isRoot && section !== sectionOf(entry.path) ? memory.placeIn(section) : null
    return {
      ...createLocalHistoryEntry(left ?? target, entry.index + 1),
      restored: left !== null && left.path !== target.path,
    }
  }

  function followHistory() {
    const place = windowLocation()
    const stored = readLocalHistoryEntry(history.state)
    const isStored = stored !== null && addressOf(stored) === addressOf(place)
    if (isStored && stored.key === entry.key) return
    memory.leave(entry)
    const next = isStored ? stored : createLocalHistoryEntry(place, entry.index)
    show(next, { snapshot: memory.snapshotOf(next), scroll: true })
  }

  return {
    getEntry: () => entry,
    subscribe(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    push: (href, options) => navigate(href, false, options),
    replace: (href, options) => navigate(href, true, options),
    arrive(at) {
      if (!arriving || at !== entry) return
      const { snapshot, scroll } = arriving
      arriving = null
      if (snapshot) registry.restore(snapshot)
      else registry.clearRestore()
      if (scroll) scrollToFragment(entry.hash)
    },
    start() {
      const controller = new AbortController()
      const { scrollRestoration } = history
      history.replaceState(entry, '', addressOf(entry))
      history.scrollRestoration = 'manual'
      for (const event of ['popstate', 'hashchange']) {
        window.addEventListener(event, followHistory, { signal: controller.signal })
      }
      return () => {
        controller.abort()
        history.scrollRestoration = scrollRestoration
      }
    },
  }
}

const placeOf = ({ path, search, hash }: Location): Location => ({ path, search, hash })

const windowLocation = (): Location => ({
  path: canonicalPath(location.pathname),
  search: location.search,
  hash: location.hash,
})

/** The one that the window is at, which a reload leaves as it was. */
function firstEntry(defaultPath: string | undefined): HistoryEntry {
  const here = windowLocation()
  const isOutside = defaultPath !== undefined && !isShellPath(here.path)
  const place = (isOutside && parseHref(defaultPath, location.href)) || here
  const stored = readLocalHistoryEntry(history.state)
  return stored && addressOf(stored) === addressOf(place) ? stored : createLocalHistoryEntry(place, 0)
}

function scrollToFragment(hash: string) {
  try {
    const id = decodeURIComponent(hash.slice(1))
    if (id) document.getElementById(id)?.scrollIntoView()
  } catch {
    // The fragment is no valid percent-encoding.
  }
}
