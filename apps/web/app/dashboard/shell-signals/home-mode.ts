import { createObservable } from '@zenqo/contracts/observable.ts'
import { useSyncExternalStore } from 'react'

/** What the home screen shows: its beginning, a conversation or the map. */
export type HomeMode = 'home' | 'thread' | 'map'

// The page has one home screen, and views around it look different with it.
const mode = createObservable<HomeMode>('home')

export const getHomeMode = mode.getState
export const setHomeMode = mode.setState
export const useHomeMode = (): HomeMode => useSyncExternalStore(mode.subscribe, mode.getState)
