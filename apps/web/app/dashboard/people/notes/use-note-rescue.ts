import { systemTime } from '@zenqo/contracts/time.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { clearUnsavedInput, readUnsavedInput } from '@zenqo/hooks/unsaved-input.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { makeOp } from '@zenqo/local-db/outbox/queue/outbox-op.ts'
import { recordConflict } from '@zenqo/local-db/outbox/sending/conflict-log.ts'
import type { NoteDraft } from './note-editor.tsx'

/** By then a save or deletion in this window has cleared the field's text. */
const CLEARED_AFTER_MS = 1000

/** What a note can't be saved without, by the operation that saves it. */
const RECORD_SQL = {
  'note.create': 'SELECT FROM contacts WHERE id = $1 AND NOT is_archived',
  'note.update': 'SELECT FROM contact_notes WHERE id = $1',
  'companyNote.update': 'SELECT FROM company_notes WHERE id = $1',
}

/**
 * When a field goes because its note or person was deleted elsewhere, keeps the typed text as a refused change, which the
 * user is told of and can copy.
 */
export function useNoteRescue(field: string | null, op: keyof typeof RECORD_SQL, recordId: string) {
  const scope = useDashboardScope()
  const { db } = useLocalDb()

  useLifetimeEffect(() => {
    async function rescue() {
      const typed = readUnsavedInput<Partial<NoteDraft>>(scope, field)
      if (!db || !scope || !typed?.plainText || typed.plainText === typed.baseText) return
      const { rows } = await db.query(RECORD_SQL[op], [recordId])
      if (rows.length > 0) return
      const payload = { id: recordId, content: typed.plainText }
      const change = makeOp({ op, payload, workspaceId: scope.workspaceId })
      await recordConflict(db, change, { kind: 'rejected', code: 'CONFLICT', message: 'Deleted elsewhere' }, Date.now())
      clearUnsavedInput(scope, field)
    }
    return () =>
      void systemTime.after(CLEARED_AFTER_MS, () => {
        rescue().catch(error => console.warn('Could not look for the record of an unsaved note', error))
      })
  }, [scope, db, field, op, recordId])
}
