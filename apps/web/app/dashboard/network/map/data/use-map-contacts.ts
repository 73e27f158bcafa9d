import { sleep, systemTime } from '@zenqo/contracts/time.ts'
import { hasLapsed, useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { useIdentityDirectory } from '@zenqo/hooks/records/use-identity-directory.ts'
import { asError } from '@zenqo/local-db/engine/as-error.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { useEffect, useState } from 'react'
import { locatedContacts } from './located-contacts.ts'
import type { MapPoint } from './map-point.ts'

/** Between two looks at what has changed: new people appear together, and the map isn't built again for each. */
const PAUSE_MS = 1000

interface Reading {
  db: AdmittedDb | null
  /** Null before the first result. */
  items: readonly MapPoint[] | null
  error: Error | null
}

const UNREAD: Reading = { db: null, items: null, error: null }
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
    const { db } = lease
    const change = (fields: Partial<Reading>) => {
      if (signal.aborted || hasLapsed(lease)) return
      setReading(reading => {
        const next = { ...(reading.db === db ? reading : UNREAD), db, ...fields }
        return next.items === reading.items && next.error === reading.error ? reading : next
      })
    }
    async function follow() {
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
    void follow()
    return () => controller.abort()
  }, [lease, canRead])

  const { items, error } = last.db === lease?.db ? last : UNREAD
  return {
    items: items ?? NOBODY,
    isLoading: !error && (items === null || (items.length === 0 && directory.loading)),
    error: error ?? directory.error,
  }
}
