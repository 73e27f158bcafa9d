import { systemTime } from '@zenqo/contracts/time.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { followAcquisition } from '@zenqo/hooks/live-read/follow-acquisition.ts'
import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { clearUnsavedInput, readUnsavedInput, unsavedFields } from '@zenqo/hooks/unsaved-input.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import type { AdmittedDb } from '@zenqo/local-db/replication/admitted-db.ts'
import { makeOp } from '@zenqo/local-db/outbox/queue/outbox-op.ts'
import { recordConflict } from '@zenqo/local-db/outbox/sending/conflict-log.ts'
import { useEffect } from 'react'
import type { NoteDraft } from './note-editor.tsx'

const EDIT_PREFIX = 'note.'
/** Names the unsaved edit of a note. */
export const noteField = (noteId: string) => EDIT_PREFIX + noteId

/** By then a save or deletion in this window has cleared the field's text. */
const CLEARED_AFTER_MS = 1000

/** What a note can't be saved without, by the operation that saves it. */
const RECORD_SQL = {
  'note.create': 'SELECT FROM contacts WHERE id = $1 AND NOT is_archived',
  'note.update': 'SELECT FROM contact_notes WHERE id = $1 UNION ALL SELECT FROM company_notes WHERE id = $1',
}
type NoteOperation = keyof typeof RECORD_SQL

/** If the record is gone, keeps the typed text as a refused change, which the user is told of and can copy. */
async function rescue(db: LocalDb, scope: AccountScope, field: string, op: NoteOperation, recordId: string) {
  const typed = readUnsavedInput<Partial<NoteDraft>>(scope, field)
  if (!typed?.plainText || typed.plainText === typed.baseText) return
  const { rows } = await db.query(RECORD_SQL[op], [recordId])
  if (rows.length > 0) return
  // A new note is named by its field: `recordId` is the person's, and two notes about one person would hide each other.
  const payload = { id: op === 'note.create' ? field : recordId, content: typed.plainText }
  const change = makeOp({ op, payload, workspaceId: scope.workspaceId })
  await recordConflict(db, change, { kind: 'rejected', code: 'CONFLICT', message: 'Deleted elsewhere' }, Date.now())
  clearUnsavedInput(scope, field)
}
const warn = (error: unknown) => console.warn('Could not look for the record of an unsaved note', error)

/** Looks for the record once a field has gone: it may have been deleted elsewhere. */
export function useNoteRescue(field: string | null, op: NoteOperation, recordId: string) {
  const scope = useDashboardScope()
  const { db } = useLocalDb()
  useLifetimeEffect(() => {
    function rescueSoon() {
      systemTime.after(CLEARED_AFTER_MS, () => {
        if (db && scope && field) rescue(db, scope, field, op, recordId).catch(warn)
      })
    }
    return rescueSoon
  }, [scope, db, field, op, recordId])
}

/** Looks for the notes of all unsaved edits: one can be deleted while no field shows it, also before a start. */
export function useLostNotes() {
  const scope = useDashboardScope()
  const { db } = useLocalDb()
  useEffect(() => {
    if (!db || !scope) return
    const controller = new AbortController()
    rescueEdits(db, scope, controller.signal).catch(error => {
      if (!controller.signal.aborted) warn(error)
    })
    return () => controller.abort()
  }, [db, scope])
}

async function rescueEdits(db: AdmittedDb, scope: AccountScope, signal: AbortSignal) {
  const ids = unsavedFields(scope, EDIT_PREFIX).map(field => field.slice(EDIT_PREFIX.length))
  // The mirror holds only the notes that a screen has asked for.
  for (const table of ['contact_notes', 'company_notes']) {
    for (const slice of idAcquisitions(table, ids)) await followAcquisition(db, slice, signal, false)
  }
  for (const id of ids) await rescue(db, scope, noteField(id), 'note.update', id)
}
