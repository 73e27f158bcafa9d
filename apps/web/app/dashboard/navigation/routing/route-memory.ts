import { keepLatest } from '../route-state/keep-latest.ts'
import type { RouteSnapshot, RouteStateRegistry } from '../route-state/route-state-registry.ts'
import type { HistoryEntry } from './history-entry.ts'
import { type Location, sectionOf } from '../location.ts'

const SNAPSHOT_LIMIT = 64
const SECTION_LIMIT = 8

/** Remembers how each place looked when the user left it, and where they were in each section. */
export function createRouteMemory(registry: RouteStateRegistry) {
  const snapshots = new Map<string, RouteSnapshot>()
  const sections = new Map<string, Location>()
  let generation = registry.generation

  return {
    /** To call while the entry's views are still there. */
    leave({ key, path, search, hash }: HistoryEntry) {
      // In the very first scope the user can't have been anywhere else.
      const isOfThisScope = registry.generation === generation || generation === 0
      if (registry.generation !== generation) {
        sections.clear()
        generation = registry.generation
      }
      keepLatest(snapshots, key, registry.capture(), SNAPSHOT_LIMIT)
      if (isOfThisScope) keepLatest(sections, sectionOf(path), { path, search, hash }, SECTION_LIMIT)
    },
    snapshotOf: ({ key }: HistoryEntry) => snapshots.get(key) ?? null,
    placeIn: (section: string) => sections.get(section) ?? null,
  }
}
