import { isSameJson } from '@zenqo/contracts/json.ts'
import { useUnsavedInput } from '@zenqo/hooks/unsaved-input.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Dialog, DialogContent, DialogDescription, DialogTitle, DialogTrigger } from '@zenqo/ui/layers/dialog.tsx'
import { useState, type ReactElement, type RefObject } from 'react'
import { flushSync } from 'react-dom'
import { ContactEditorForm, type EditorContent } from './editor-form.tsx'
import type { ContactEditorValues } from './editor-values.ts'
import { usePlacement } from './placement.ts'

export interface ContactEditorSurfaceProps extends EditorContent {
  /** Names the record among all that can be edited. */
  recordKey: string
  open: boolean
  onOpenChange: (open: boolean) => void
  /** Opens the dialog when pressed. */
  trigger?: ReactElement
  /** What the dialog is placed against, when adding. */
  anchorRef?: RefObject<HTMLElement | null> | undefined
  loading?: boolean
  loadError?: string | null
  onRetry?: () => void
}

interface Visit {
  open: boolean
  /** Counts the openings: each one gets a new form. */
  number: number
  isPending: boolean
  /** Set while the user is asked about discarding; holds what had the focus before. */
  asking: { focused: Element | null } | null
}

const CLEAN = { isPending: false, asking: null }

/** The editor's dialog. It doesn't close during a save, and asks before typed changes are lost. */
export function ContactEditorSurface(props: ContactEditorSurfaceProps) {
  const { recordKey, open, onOpenChange, trigger, anchorRef, loading, loadError, onRetry, ...content } = props
  const [visit, setVisit] = useState<Visit>({ ...CLEAN, open, number: 0 })
  if (visit.open !== open) setVisit({ ...CLEAN, open, number: visit.number + Number(open) })
  const update = (changes: Partial<Visit>) => setVisit(current => ({ ...current, ...changes }))
  const placement = usePlacement(content.mode === 'add' ? anchorRef : undefined)

  // A page may have two buttons, each with an editor, for the same contact: only the open one has the typed changes.
  const [changes, setChanges] = useUnsavedInput<Partial<ContactEditorValues>>(open ? `contact.${recordKey}` : null)
  const values = { ...content.initial, ...changes }
  const isDirty = !isSameJson(values, content.initial)

  function close() {
    setChanges(null)
    onOpenChange(false)
  }
  function requestClose() {
    if (visit.isPending || visit.asking) return
    if (isDirty) update({ asking: { focused: document.activeElement } })
    else close()
  }
  function keepEditing() {
    // What had the focus may be one of the buttons that were hidden.
    flushSync(() => update({ asking: null }))
    if (visit.asking?.focused instanceof HTMLElement) visit.asking.focused.focus()
  }
  return (
    <Dialog open={open} onOpenChange={next => (next ? onOpenChange(true) : requestClose())}>
      {trigger && <DialogTrigger asChild>{trigger}</DialogTrigger>}
      <DialogContent
        hideCloseButton
        className="max-h-[min(820px,100dvh-2*var(--inset-page))] max-w-[560px]"
        style={placement}
      >
        <DialogTitle className="sr-only">{content.mode === 'add' ? 'Add contact' : 'Edit contact'}</DialogTitle>
        <DialogDescription className="sr-only">A name is all that is required.</DialogDescription>
        {loading || loadError ? (
          <LoadState error={loadError} onRetry={onRetry} />
        ) : (
          <ContactEditorForm
            key={visit.number}
            {...content}
            values={values}
            // Keeps the first change's revision: the kept text must not replace a newer record unasked.
            onChange={next => setChanges({ revision: content.initial.revision, ...changes, ...next })}
            hidesFooter={visit.asking !== null}
            pending={visit.isPending}
            onPendingChange={isPending => update({ isPending, asking: null })}
            onCancel={requestClose}
            onSaved={close}
          />
        )}
        {visit.asking && (
          <div className="sticky -bottom-(--sheet-inset) -mb-(--sheet-inset) border-t border-hairline bg-surface-1 py-4">
            <DiscardBar onKeep={keepEditing} onDiscard={close} />
          </div>
        )}
      </DialogContent>
    </Dialog>
  )
}

const LoadState = ({ error, onRetry }: { error: string | null | undefined; onRetry: (() => void) | undefined }) => (
  <div role={error ? 'alert' : 'status'} className="type-secondary flex flex-col items-center gap-3 py-16 text-ink-3">
    {error ?? 'Loading contact…'}
    {error && onRetry && (
      <Button variant="secondary" size="sm" onClick={() => onRetry()}>
        Try again
      </Button>
    )}
  </div>
)

const DiscardBar = ({ onKeep, onDiscard }: { onKeep: () => void; onDiscard: () => void }) => (
  <div
    role="alertdialog"
    aria-label="Discard changes?"
    className="flex items-center gap-2 rounded-lg bg-surface-2 py-2 pr-2 pl-4"
  >
    <p className="type-row-dense flex-1">Discard your changes?</p>
    <Button variant="secondary" size="sm" autoFocus onClick={onKeep}>
      Keep editing
    </Button>
    <Button variant="danger" size="sm" onClick={onDiscard}>
      Discard changes
    </Button>
  </div>
)
