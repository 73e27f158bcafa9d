/*
 * Edits a stored note without silently overwriting a change from another device. The parent owns
 * the draft and passes the current stored note on each render, while this component only remembers
 * which newer text the user has been shown. Saving compares the draft's base with the stored text
 * before it calls `onSave`.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { ConfirmDialog } from '@zenqo/ui/layers/confirm-dialog.tsx'
import { MentionInput } from '@zenqo/ui/mentions/mention-input.tsx'
import { isSameMentionValue, type MentionValue, trimMentionValue } from '@zenqo/ui/mentions/mention-value.ts'
import { useState } from 'react'
import { openTagPicker } from '../../shell-signals/mention-picker.ts'

export interface NoteDraft extends MentionValue {
  /** The stored text when the edit began. */
  baseText: string
}

export interface NoteEditorProps {
  stored: MentionValue
  draft: NoteDraft
  onChange: (draft: NoteDraft) => void
  busy: boolean
  /** Called only with a text that differs from the stored one. */
  onSave: (value: MentionValue) => void
  onClose: () => void
}

export function NoteEditor({ stored, draft, onChange, busy, onSave, onClose }: NoteEditorProps) {
  const value = trimMentionValue(draft)
  // Compared with the note as stored now, not with `baseText`: if another device has already
  // arrived at the same text, there is nothing left to save or discard.
  const isChanged = !isSameMentionValue(value, stored)
  const [isAsking, setAsking] = useState(false)
  /** A text from another device, which the next save replaces. */
  const [newerText, setNewerText] = useState<string | null>(null)

  // Say the edit began at "A" and the stored text is now "B". The first save only shows "B"; the
  // second finds that "B" was shown and saves. If "C" arrives in between, "C" is shown first and a
  // third save is needed. So a text is replaced only after the user could read it.
  function save() {
    if (!isChanged) onClose()
    else if (stored.plainText === draft.baseText || stored.plainText === newerText) onSave(value)
    else setNewerText(stored.plainText)
  }
  return (
    <div data-composer="" className="mt-1.5 flex flex-col gap-2">
      <MentionInput
        autoFocus
        ariaLabel="Edit note text"
        className="type-secondary min-h-16 rounded-lg border border-hairline-strong bg-surface-0 px-3 py-2.5"
        defaultValue={draft}
        submitOnEnter={false}
        disabled={busy}
        onChange={next => onChange({ ...next, baseText: draft.baseText })}
        onRequestPicker={openTagPicker}
        onSubmit={save}
        onEscape={() => (isChanged ? setAsking(true) : onClose())}
      />
      {newerText !== null && (
        <div role="alert" className="type-caption flex flex-col gap-1 text-danger">
          This note was changed elsewhere while you were editing it. Save again to replace that text:
          <p className="max-h-32 overflow-y-auto whitespace-pre-wrap text-ink-2 select-text">{newerText}</p>
        </div>
      )}
      <div className="flex gap-1.5">
        <Button size="sm" disabled={busy || !value.plainText} onClick={save}>
          Save
        </Button>
        <Button size="sm" variant="tertiary" disabled={busy} onClick={onClose}>
          Cancel
        </Button>
      </div>
      <ConfirmDialog
        open={isAsking}
        danger
        title="Discard your changes to this note?"
        confirmLabel="Discard"
        onCancel={() => setAsking(false)}
        onConfirm={onClose}
      />
    </div>
  )
}
