import { systemTime, type Time } from '@zenqo/contracts/time.ts'

const FAILURE_HOLD_MS = 600_000
const TIMEOUT_MS = 15_000
const LIMIT = 1500

const PERSON_PHOTO_PATH = /^\/api\/avatar\/(?:profile\/)?[\w-]+(?:\.[\w-]+)?$/

export const isPersonPhotoPath = (source: string): boolean => PERSON_PHOTO_PATH.test(source)

export interface PersonPhotoCache {
  /** The address of a photo that is there already. */
  peek(owner: string, path: string): string | null
  /** Null when there is none. */
  load(owner: string, path: string): Promise<string | null>
}

/** Reads each photo once, and lends its address to every portrait. One that can't be had is asked for again later. */
export function createPersonPhotoCache({
  limit = LIMIT,
  time = systemTime,
}: { limit?: number; time?: Pick<Time, 'now'> } = {}): PersonPhotoCache {
  const ready = new Map<string, string>()
  const failedAt = new Map<string, number>()
  const loading = new Map<string, Promise<string | null>>()

  function settle(key: string, address: string | null) {
    loading.delete(key)
    if (address === null) return void failedAt.set(key, time.now())
    failedAt.delete(key)
    ready.set(key, address)
    for (const [oldest, stale] of ready) {
      if (ready.size <= limit) return
      ready.delete(oldest)
      URL.revokeObjectURL(stale)
    }
  }

  return {
    peek: (owner, path) => ready.get(keyOf(owner, path)) ?? null,
    async load(owner, path) {
      const key = keyOf(owner, path)
      const known = ready.get(key)
      if (known) return known
      if (!isPersonPhotoPath(path) || time.now() - (failedAt.get(key) ?? -Infinity) < FAILURE_HOLD_MS) return null
      let running = loading.get(key)
      if (!running) {
        running = fetchPhoto(path).catch(() => null)
        loading.set(key, running)
        void running.then(address => settle(key, address))
      }
      return running
    },
  }
}

const keyOf = (owner: string, path: string) => `${owner}\0${path}`

async function fetchPhoto(path: string): Promise<string | null> {
  const response = await fetch(path, { signal: AbortSignal.timeout(TIMEOUT_MS) })
  const isImage = /^image\//i.test(response.headers.get('content-type') ?? '')
  const photo = response.ok && isImage ? await response.blob() : null
  return photo?.size ? URL.createObjectURL(photo) : null
}
