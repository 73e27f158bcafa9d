import type { Stop } from '@zenqo/contracts/time.ts'

/** Waits for a lock that all windows and workers share; returns how to let go of it. It also goes when its holder ends. */
export function holdLock(name: string, signal?: AbortSignal): Promise<Stop> {
  return new Promise((resolve, reject) => {
    const held = () => new Promise<void>(release => resolve(release))
    navigator.locks.request(name, signal ? { signal } : {}, held).catch(reject)
  })
}
