import type { Stop } from '@zenqo/contracts/time.ts'
import { keepLatest } from './keep-latest.ts'

const RETAINED_LIMIT = 64

/** A view's hold on a piece of its state. */
export interface RouteStateOwner {
  capture(): unknown
  /** Gets whatever was kept under the key, and ignores what it can't use. */
  restore(value: unknown): void
}

/** The state of the views that were there at one moment, by key. */
export type RouteSnapshot = Readonly<Record<string, unknown>>

/** Keeps what views remember of themselves while they are away. Another account, workspace or database forgets it all. */
export interface RouteStateRegistry {
  /** Grows with each change of the scope. */
  readonly generation: number
  capture(): RouteSnapshot
  /** Gives the views their state of that moment; one that comes later gets it then. */
  restore(snapshot: RouteSnapshot): void
  /** Views that come from now on get the state that they last had. */
  clearRestore(): void
  setScope(scope: unknown): void
  register(key: string, owner: RouteStateOwner): Stop
}

export function createRouteStateRegistry(): RouteStateRegistry {
  const owners = new Map<string, RouteStateOwner>()
  const retained = new Map<string, unknown>()
  /** Without keeping them alive. */
  const generations = new WeakMap<RouteSnapshot, number>()
  let pending = new Map<string, unknown>()
  let scope: unknown
  let generation = 0

  function restorePending(key: string, owner: RouteStateOwner) {
    const value = pending.get(key)
    pending.delete(key)
    owner.restore(value)
  }

  return {
    get generation() {
      return generation
    },
    capture() {
      const snapshot = Object.fromEntries([...owners].map(([key, owner]) => [key, owner.capture()]))
      generations.set(snapshot, generation)
      return snapshot
    },
    restore(snapshot) {
      if ((generations.get(snapshot) ?? generation) !== generation) return
      pending = new Map(Object.entries(snapshot))
      for (const [key, owner] of owners) if (pending.has(key)) restorePending(key, owner)
    },
    clearRestore() {
      pending.clear()
    },
    setScope(next) {
      if (next === scope) return
      scope = next
      generation += 1
      pending.clear()
      retained.clear()
    },
    register(key, owner) {
      if (owners.has(key)) throw new Error(`Route state owner already registered: ${key}`)
      owners.set(key, owner)
      const registeredIn = generation
      if (pending.has(key)) restorePending(key, owner)
      else if (retained.has(key)) owner.restore(retained.get(key))
      return () => {
        if (owners.get(key) !== owner) return
        if (registeredIn === generation) keepLatest(retained, key, owner.capture(), RETAINED_LIMIT)
        owners.delete(key)
      }
    },
  }
}
