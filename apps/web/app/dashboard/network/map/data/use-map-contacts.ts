import { sleep, systemTime } from '@zenqo/contracts/time.ts'
import { type Lease, useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { useIdentityDirectory } from '@zenqo/hooks/records/use-identity-directory.ts'
import { asError } from '@zenqo/local-db/engine/as-error.ts'
import { useEffect, useState } from 'react'
import { locatedContacts } from './located-contacts.ts'
import type { MapPoint } from './map-point.ts'

/** Between two looks at what has changed: new people appear together, and the map isn't built again for each. */
const PAUSE_MS = 1000

interface Reading {
  lease: Lease | null
  /** Null before the first result. */
  items: readonly MapPoint[] | null
  error: Error | null
}

const UNREAD: Reading = { lease: null, items: null, error: null }
const NOBODY: readonly MapPoint[] = []

/** The people of the network who have coordinates. */
export function useMapContacts() {
  const directory = useIdentityDirectory('contacts')
  const { lease, canRead } = useLease()
  const [last, setReading] = useState(UNREAD)
  useEffect(() => {
    if (!lease || !canRead) return
    const controller = new AbortController()
    const { signal } = controller
    function change(fields: Partial<Reading>) {
      if (signal.aborted) return
      setReading(reading => {
        const next = { ...(reading.lease === lease ? reading : UNREAD), lease, ...fields }
        return next.items === reading.items && next.error === reading.error ? reading : next
      })
    }
    async function follow({ db }: Lease) {
      while (!signal.aborted) {
        await locatedContacts(db)
          // A first part without anybody would open the map on the whole world.
          .refresh(signal, items => items.length > 0 && change({ items }))
          .then(
            items => change({ items, error: null }),
            (cause: unknown) => change({ error: asError(cause) }),
          )
        await sleep(systemTime, PAUSE_MS, signal).catch(() => {})
      }
    }
    void follow(lease)
    return () => controller.abort()
  }, [lease, canRead])

  const { items, error } = last.lease === lease ? last : UNREAD
  return {
    items: items ?? NOBODY,
    isLoading: !error && (items === null || (items.length === 0 && directory.loading)),
    error: error ?? directory.error,
  }
}
