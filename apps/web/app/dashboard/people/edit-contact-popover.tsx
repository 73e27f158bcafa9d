import { useQueryClient } from '@tanstack/react-query'
import { type ContactEditorRecord, UpdateContactSchema } from '@zenqo/contracts/contact-editing.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useLocalDb } from '@zenqo/hooks/local-db-provider/use-local-db.ts'
import { errorStatus } from '@zenqo/hooks/server/server-error.ts'
import { useViewLifetime } from '@zenqo/hooks/view-lifetime.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import { type ReactElement, useRef, useState } from 'react'
import { toast } from 'sonner'
import { changesToSave, holdsValues, valuesFromContact } from './editor/contact-changes.ts'
import { readContact, updateContact } from './editor/contact-requests.ts'
import { SAVE_FAILED } from './editor/editor-form.tsx'
import { ContactEditorSurface } from './editor/editor-surface.tsx'
import { blankContactEditor, type ContactEditorValues, type SaveResult } from './editor/editor-values.ts'
import { invalidateHandles } from './identity-handles.ts'
import { useCompanyChoices } from './use-company-choices.ts'

const COPY = {
  loadFailed: 'Could not load this contact. Try again.',
  notSent: 'This contact is still being saved. Try again in a moment.',
  notLoaded: 'Reopen Edit to load this contact.',
  conflict:
    'This contact changed while you were editing. Your text is still here. Close and reopen Edit to review the latest record.',
  notPlaced: 'Contact saved. This location could not be placed on the map. Edit and save it again to retry.',
}

export interface EditContactPopoverProps {
  contactId: string
  trigger: ReactElement
  onSaved?: () => void
}

/** Edits a contact on the server. A change of account or contact closes it. */
export function EditContactPopover(props: EditContactPopoverProps) {
  const scope = useDashboardScope()
  return <ContactEditing key={`${scope?.userId}:${scope?.workspaceId}:${props.contactId}`} {...props} />
}

type Read = { kind: 'loading' } | { kind: 'failed'; message: string } | { kind: 'loaded'; record: ContactEditorRecord }

function ContactEditing({ contactId, trigger, onSaved }: EditContactPopoverProps) {
  const scope = useDashboardScope()
  const cache = useQueryClient()
  const { db } = useLocalDb()
  const lifetime = useViewLifetime()
  const [open, setOpen] = useState(false)
  const [read, setRead] = useState<Read>({ kind: 'loading' })
  const reading = useRef<AbortController>(null)
  /** Each may have reached the server, and only its answer was lost. */
  const failedSaves = useRef<ContactEditorValues[]>([])
  const companies = useCompanyChoices(open)
  const record = read.kind === 'loaded' ? read.record : null

  // Not an effect: that would run again when the hidden page is shown, and drop the typed text.
  function load() {
    if (!scope) return setRead({ kind: 'failed', message: COPY.loadFailed })
    reading.current = new AbortController()
    const signal = AbortSignal.any([lifetime, reading.current.signal])
    setRead({ kind: 'loading' })
    readContact(scope, contactId, signal).then(
      loaded => {
        if (!signal.aborted) setRead({ kind: 'loaded', record: loaded })
      },
      async error => {
        const isNotSent = errorStatus(error) === 404 && (await isCreationWaiting(db, contactId).catch(() => false))
        if (!signal.aborted) setRead({ kind: 'failed', message: isNotSent ? COPY.notSent : COPY.loadFailed })
      },
    )
  }

  function changeOpen(next: boolean) {
    reading.current?.abort()
    setOpen(next)
    failedSaves.current = []
    if (next) load()
    else invalidateHandles(cache)
  }

  async function save(values: ContactEditorValues): Promise<SaveResult> {
    if (!record || !scope) return { error: COPY.notLoaded }
    // After a reload, the kept text may have been typed over an older revision.
    let base = { ...record, revision: values.revision }
    if (failedSaves.current.length > 0) {
      const current = await readContact(scope, contactId, lifetime)
      // One of them did arrive. The user must not be in conflict with it.
      if (failedSaves.current.some(failed => holdsValues(current, failed))) {
        base = current
        onSaved?.()
      }
    }
    const changes = changesToSave(values, base)
    if (Object.keys(changes).length === 0) return { saved: true }
    const { error: invalid } = UpdateContactSchema.safeParse({ id: base.id, ...changes })
    if (invalid) return { error: invalid.issues[0]?.message ?? SAVE_FAILED }
    try {
      const saved = await updateContact(scope, base, changes)
      if (lifetime.aborted) return { saved: true }
      if (changes.locationName && saved.latitude === null) toast(COPY.notPlaced)
      onSaved?.()
      return { saved: true }
    } catch (error) {
      // Perhaps only the answer was lost, to this request or to an earlier one.
      const current = await readContact(scope, contactId, lifetime).catch(() => null)
      if (current && holdsValues(current, values)) {
        onSaved?.()
        return { saved: true }
      }
      failedSaves.current.push(values)
      return { error: errorStatus(error) === 409 ? COPY.conflict : SAVE_FAILED }
    }
  }

  return (
    <ContactEditorSurface
      mode="edit"
      recordKey={contactId}
      open={open}
      onOpenChange={changeOpen}
      trigger={trigger}
      initial={record ? valuesFromContact(record) : blankContactEditor()}
      photoUrl={record?.photoUrl}
      companies={companies.items}
      loading={read.kind === 'loading'}
      loadError={read.kind === 'failed' ? read.message : null}
      onRetry={load}
      onSave={save}
    />
  )
}

/** Whether the server can't know the contact yet. */
async function isCreationWaiting(db: LocalDb | null, contactId: string) {
  const sql = `SELECT FROM _outbox WHERE op = 'contact.create' AND status <> 'synced' AND payload ->> 'id' = $1`
  return db !== null && (await db.query(sql, [contactId])).rows.length > 0
}
