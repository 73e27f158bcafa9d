import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { hasLapsed, type Lease, useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { useMirrorQuery } from '@zenqo/hooks/live-read/use-mirror-query.ts'
import { useStable } from '@zenqo/hooks/live-read/use-stable.ts'
import { asError } from '@zenqo/local-db/engine/as-error.ts'
import { createExclusiveSection } from '@zenqo/local-db/engine/exclusive-section.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { useEffect, useMemo, useRef, useState } from 'react'
import type { ContactProfileRow, PreparedContactRow } from './prepared-contacts.ts'
import { referencesOf } from './rail-coverage.ts'

const WATCHED_TABLES = [
  'contacts',
  'user_companies',
  'mailbox_messages',
  'contact_touches',
  'contact_list_members',
  'contact_lists',
  'linkedin_profile_changes',
  'contact_notes',
  '_outbox',
  '_conflict_log',
  '_sync_coverage',
]
/**
 * A change signal: its one row is another after every commit to a table that the rails read. The reads themselves are
 * plain statements, because a live query would have to be set up again for every hover and scroll.
 * A join of so many tables would take 80 ms to plan, again after every analysis of one of them.
 */
const WATCH_SQL = `${WATCHED_TABLES.map(table => `SELECT now() AS changed FROM ${table} WHERE false UNION ALL`).join(' ')} SELECT clock_timestamp()`

export interface ContactSelection {
  /** The contacts whose profile is read, sorted. */
  profileIds: readonly string[]
  /** Those of them for which the whole rail is prepared, sorted. */
  historyIds: readonly string[]
  mailboxIds: readonly string[]
}

/** The last rows that were read from a database. They stay while newer ones are read, after a failure and through a lapse. */
interface Reading<Value> {
  db: AdmittedDb | null
  /** What was asked for. */
  request: unknown
  byContact: ReadonlyMap<string, Value>
  error: Error | null
}

const UNREAD = { db: null, request: null, byContact: new Map<string, never>(), error: null }
const useStableJson = <Value>(value: Value) => useStable(JSON.stringify(value), value)

export function useContactContextQuery(selection: ContactSelection) {
  const scope = useDashboardScope()
  const { lease, canRead } = useLease()
  const profileIds = useStableJson(selection.profileIds)
  const [profiles, recordProfiles] = useReading<ContactProfileRow>(lease?.db ?? null)
  const [prepared, recordPrepared] = useReading<PreparedContactRow>(lease?.db ?? null)
  const batch = useStableJson(
    selection.historyIds.map(id => ({ id, references: referencesOf(id, prepared.byContact.get(id)) })),
  )

  // A contact is asked of the server only after a read has shown that the mirror lacks it, and once for each selection.
  const [demand, setDemand] = useState({ profileIds: [] as readonly string[], missingIds: [] as string[] })
  if (demand.profileIds !== profileIds && profileIds.length > 0 && profileIds.every(id => profiles.byContact.has(id))) {
    setDemand({ profileIds, missingIds: profileIds.filter(id => !profiles.byContact.get(id)?.contact) })
  }
  const acquisitions = useStableJson([
    ...idAcquisitions('contacts', demand.missingIds),
    ...idAcquisitions('mailbox_messages', selection.mailboxIds),
  ])

  // Once started, the watcher stays: setting it up would delay the next hover.
  const [isWatching, setWatching] = useState(false)
  if (!isWatching && profileIds.length > 0) setWatching(true)
  const watcher = useMirrorQuery({ sql: WATCH_SQL, acquisitions, enabled: isWatching })
  const acquired = watcher.isLoading || watcher.isAcquiring ? null : acquisitions
  const changes = watcher.data
  const profileRequest = useMemo(
    () => ({ lease, profileIds, acquired, changes }),
    [lease, profileIds, acquired, changes],
  )

  const [reads] = useState(createExclusiveSection)
  const lastProfileRequest = useRef<unknown>(null)
  useEffect(() => {
    if (!scope || !lease || !canRead || profileRequest.profileIds.length === 0) return
    let isCurrent = true
    // A superseded read doesn't start, but one that has started counts: else a busy sync would starve the rail.
    void reads.run(async () => {
      if (!isCurrent) return
      const queries = import('./prepared-contacts.ts')
      if (lastProfileRequest.current !== profileRequest) {
        lastProfileRequest.current = profileRequest
        await recordProfiles(lease, profileRequest, async () =>
          (await queries).readContactProfiles(lease.db, scope, profileRequest.profileIds),
        )
      }
      await recordPrepared(lease, batch, async () => (await queries).readPreparedContacts(lease.db, scope, batch))
    })
    return () => {
      isCurrent = false
    }
  }, [scope, lease, canRead, profileRequest, batch, reads, recordProfiles, recordPrepared])

  const lastRead = profiles.request as typeof profileRequest | null
  const isSelectionRead = lastRead?.profileIds === profileIds
  return {
    profiles: profiles.byContact,
    rows: prepared.byContact,
    profileError: isSelectionRead ? (profiles.error ?? watcher.error) : null,
    error: prepared.error ?? watcher.error,
    /** A contact that is missing from `profiles` may still arrive. */
    isAcquiring: !isSelectionRead || lastRead.acquired !== acquisitions,
    refetch: watcher.refetch,
  }
}

function useReading<Value extends { contact_id: string }>(shownDb: AdmittedDb | null) {
  const [reading, setReading] = useState<Reading<Value>>(UNREAD)
  const [record] = useState(() => async (lease: Lease, request: unknown, read: () => Promise<Value[]>) => {
    const { db } = lease
    try {
      const byContact = new Map((await read()).map(row => [row.contact_id, row]))
      setReading({ db, request, byContact, error: null })
    } catch (cause) {
      if (hasLapsed(lease)) return
      setReading(last => ({ ...(last.db === db ? last : UNREAD), db, request, error: asError(cause) }))
    }
  })
  return [reading.db === shownDb ? reading : (UNREAD as Reading<Value>), record] as const
}
