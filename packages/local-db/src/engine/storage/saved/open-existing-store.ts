import type { Time } from '@zenqo/contracts/time.ts'

const OPENS_WITHIN_MS = 10_000

/**
 * Opens a store at whatever version it has. Returns null when there is none, and makes none. `timedOut` and `blocked`
 * make the errors that end the wait; without `blocked`, a store that is blocked is waited for, too.
 */
export function openExistingStore(
  name: string,
  { time, timedOut, blocked }: { time: Time; timedOut: () => Error; blocked?: () => Error },
): Promise<IDBDatabase | null> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(name)
    let isAbsent = false
    let gaveUp = false
    const giveUp = (error: Error) => {
      gaveUp = true
      reject(error)
    }
    const timer = time.after(OPENS_WITHIN_MS, () => giveUp(timedOut()))
    // A store that exists needs no upgrade to the version that it has.
    request.addEventListener('upgradeneeded', () => {
      isAbsent = true
      request.transaction?.abort()
    })
    if (blocked) request.addEventListener('blocked', () => giveUp(blocked()))
    request.addEventListener('error', event => {
      event.preventDefault()
      timer.cancel()
      if (isAbsent) resolve(null)
      else reject(request.error ?? new Error('Saved database inspection failed'))
    })
    request.addEventListener('success', () => {
      timer.cancel()
      if (gaveUp) request.result.close()
      else resolve(request.result)
    })
  })
}
