/*
 * Holds its children back until the open store's own record has been read and found to match the
 * admitted user and the least version allowed. The record is queried for each database and
 * attempt, and the verdict is derived from it during render. One effect then reveals the app on
 * failure, and another saves the admission for a later start.
 */
import { sameIdentity } from '@zenqo/contracts/session/session-identity.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { LOCAL_SCHEMA_VERSION } from '@zenqo/local-db/mirror/internal-tables/durable-migrations.ts'
import { localDbName } from '@zenqo/local-db/mirror/local-db-name.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { useEffect, useState, type ReactNode } from 'react'
import { readCurrentSessionIdentity } from '../session/identity/current-session.ts'
import { saveAdmission, type SavedAdmission } from '../session/saved-admission.ts'
import { useAdmission } from '../session/admission-state.ts'
import { useAppStartup } from '../window/startup-session.tsx'

const COPY = {
  unverified: 'Saved data could not be verified for this account. Your data has been preserved.',
  retry: 'Try again',
}

/** What a store says of itself, or null when it doesn't. */
type StoreRecord = { owner: string | null; version: number } | null

/** Shows the signed-in content once it is sure that the open store is the user's, and none older than it was. */
export function LocalOwnerBoundary({ children }: { children: ReactNode }) {
  const { context, saved, verified } = useAdmission()
  const { db, status, error } = useLocalDb()
  const startup = useAppStartup()
  const [attempt, setAttempt] = useState(0)
  // Keeps the database and the attempt with the record, so that a result stops counting once
  // either has changed.
  const [check, setCheck] = useState<{ db: LocalDb; attempt: number; record: StoreRecord } | null>(null)

  const isOpen = status === 'open'
  useEffect(() => {
    if (!db || !isOpen) return
    // A query that ends after the cleanup must not put its result over that of a newer one.
    let isCurrent = true
    void readRecord(db).then(record => isCurrent && setCheck({ db, attempt, record }))
    return () => {
      isCurrent = false
    }
  }, [db, isOpen, attempt])

  const isChecked = check !== null && check.db === db && check.attempt === attempt
  const record = isChecked ? check.record : null
  // null for a missing record, another owner or too low a version. If 13 was saved and this
  // release knows it, 12 is refused while 13 and 14 pass. With nothing saved, 1 is enough.
  const version = record?.owner === context.userId && record.version >= leastVersion(saved) ? record.version : null
  // Before the check is back, a null version only means that the answer is awaited, so neither the
  // alert nor the children are shown.
  const hasFailed = error !== null || (isChecked && version === null)
  useEffect(() => {
    if (hasFailed) startup?.reveal()
  }, [hasFailed, startup])

  useEffect(() => {
    // Without this, an unconfirmed admission or a store that failed the check could be saved.
    if (!verified || !isOpen || version === null) return
    // Another window may have signed out meanwhile.
    if (!sameIdentity(readCurrentSessionIdentity(), context)) return
    saveAdmission({ context, databaseName: localDbName(context.userId), schemaVersion: version })
  }, [verified, isOpen, version, context])

  if (hasFailed) {
    // The button is left out for a database error, because another attempt only repeats the query
    // for the record.
    return (
      <div role="alert" className="grid min-h-dvh place-content-center justify-items-center gap-4 p-(--inset-page)">
        <p className="type-body text-ink-2">{error?.message ?? COPY.unverified}</p>
        {!error && <Button onClick={() => setAttempt(attempt + 1)}>{COPY.retry}</Button>}
      </div>
    )
  }
  // A store that reconnects keeps its children on screen, since the earlier check still holds for
  // the same db. In any other status they are hidden.
  return version !== null && (isOpen || status === 'reconnecting') && children
}

/**
 * A query that fails ends as null, just like a missing row, so the caller has one kind of refusal
 * and no rejection to handle.
 */
async function readRecord(db: LocalDb): Promise<StoreRecord> {
  try {
    const { rows } = await db.query<NonNullable<StoreRecord>>(
      'SELECT owner_user_id AS owner, version FROM _schema_version WHERE id = 1',
    )
    return rows[0] ?? null
  } catch {
    return null
  }
}

/** A saved version above this release's own comes from a store that was reset since. */
const leastVersion = (saved: SavedAdmission | null) =>
  saved && saved.schemaVersion <= LOCAL_SCHEMA_VERSION ? saved.schemaVersion : 1
