import type { Stop } from '@zenqo/contracts/time.ts'
import { useSyncExternalStore } from 'react'

/** Whether the device says that it has a network. */
export const useOnline = () => useSyncExternalStore(subscribe, () => navigator.onLine)

function subscribe(listener: () => void): Stop {
  const listening = new AbortController()
  for (const event of ['online', 'offline']) window.addEventListener(event, listener, { signal: listening.signal })
  return () => listening.abort()
}
