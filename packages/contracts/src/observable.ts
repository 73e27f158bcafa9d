/*
 * Keeps one value in a closure and calls the subscribers whenever it is set.
 */
import type { Stop } from './time.ts'

/** State that lives outside React, in the shape that `useSyncExternalStore` reads. */
export interface Observable<State> {
  getState(): State
  subscribe(listener: () => void): Stop
  setState(state: State): void
}

export function createObservable<State>(state: State): Observable<State> {
  // As a set, it holds a function subscribed twice only once, and either stop removes it.
  const listeners = new Set<() => void>()
  return {
    getState: () => state,
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    // The state changes before the listeners run, so `getState` gives them the new value.
    setState(next) {
      state = next
      for (const listener of listeners) listener()
    },
  }
}
