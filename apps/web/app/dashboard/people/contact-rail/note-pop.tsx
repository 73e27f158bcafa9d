import { useUnsavedInput } from '@zenqo/hooks/unsaved-input.ts'
import { DialogActionPair } from '@zenqo/ui/buttons/dialog-action-pair.tsx'
import { ConfirmDialog } from '@zenqo/ui/layers/confirm-dialog.tsx'
import { MentionInput, type MentionInputHandle } from '@zenqo/ui/mentions/mention-input.tsx'
import { EMPTY_VALUE, type MentionValue, trimMentionValue } from '@zenqo/ui/mentions/mention-value.ts'
import { useRef, useState } from 'react'
import { openMentionPicker } from '../../shell-signals/mention-picker.ts'
import { DISCARD_QUESTION, newNoteField } from '../note-composer.tsx'
import { useNoteRescue } from '../notes/use-note-rescue.ts'

const PLACEHOLDER = 'A thought, a reminder, context for next time… (⌘+Enter · @ to mention)'

export interface ContactRailNotePopProps {
  contactId: string
  /** Resolves with whether the note was saved. If not, the text stays. */
  onSave: (value: MentionValue) => Promise<boolean>
  onClose: () => void
}

export function ContactRailNotePop({ contactId, onSave, onClose }: ContactRailNotePopProps) {
  const input = useRef<MentionInputHandle>(null)
  const field = newNoteField({ kind: 'contact', id: contactId }, 'rail')
  const [typed, setTyped] = useUnsavedInput<MentionValue>(field)
  useNoteRescue(field, 'note.create', contactId)
  const value = typed ?? EMPTY_VALUE
  const [isSaving, setSaving] = useState(false)
  const [isAsking, setAsking] = useState(false)
  const isEmpty = value.plainText.trim() === ''

  async function submit() {
    if (isSaving) return
    const note = trimMentionValue(input.current?.getValue() ?? value)
    if (!note.plainText) return onClose()
    setSaving(true)
    if (!(await onSave(note).finally(() => setSaving(false)))) return
    setTyped(null)
    onClose()
  }
  function discard() {
    setAsking(false)
    input.current?.reset()
    input.current?.focus()
  }
  return (
    <div
      data-composer=""
      className="flex flex-col gap-1 rounded-lg border border-hairline-strong bg-surface-0 p-3 focus-within:border-focus-border"
    >
      <MentionInput
        ref={input}
        autoFocus
        ariaLabel="New note"
        placeholder={PLACEHOLDER}
        className="type-secondary min-h-16"
        submitOnEnter={false}
        disabled={isSaving}
        defaultValue={value}
        onChange={next => setTyped(next.plainText ? next : null)}
        onSubmit={() => void submit()}
        onRequestPicker={openMentionPicker}
      />
      {(!isEmpty || isSaving) && (
        <DialogActionPair
          className="-mr-1.5 -mb-1.5 self-end"
          cancelLabel="Discard note"
          confirmLabel="Save note"
          pending={isSaving}
          onCancel={() => {
            // The question gives the focus back to what had it, and this button goes with the text.
            input.current?.focus()
            setAsking(true)
          }}
          onConfirm={() => void submit()}
        />
      )}
      <ConfirmDialog
        open={isAsking}
        danger
        title={DISCARD_QUESTION}
        confirmLabel="Discard"
        onCancel={() => setAsking(false)}
        onConfirm={discard}
      />
    </div>
  )
}
