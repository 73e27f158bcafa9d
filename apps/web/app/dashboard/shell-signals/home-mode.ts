import type { Stop } from '@zenqo/contracts/time.ts'
import { useSyncExternalStore } from 'react'

/** What the home screen shows: its beginning, a conversation or the map. */
export type HomeMode = 'home' | 'thread' | 'map'

// The page has one home screen, and views around it look different with it.
const listeners = new Set<() => void>()
let mode: HomeMode = 'home'

export const getHomeMode = (): HomeMode => mode

export function setHomeMode(next: HomeMode): void {
  if (next === mode) return
  mode = next
  for (const listener of listeners) listener()
}

export const useHomeMode = (): HomeMode => useSyncExternalStore(subscribe, getHomeMode)

function subscribe(listener: () => void): Stop {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
