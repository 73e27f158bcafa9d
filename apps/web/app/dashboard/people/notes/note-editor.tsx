import { MAX_NOTE_LENGTH } from '@zenqo/contracts/operations/notes.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { MentionInput } from '@zenqo/ui/mentions/mention-input.tsx'
import { isSameMentionValue, type MentionValue, trimMentionValue } from '@zenqo/ui/mentions/mention-value.ts'
import { toast } from 'sonner'
import { openTagPicker } from '../../shell-signals/mention-picker.ts'

export interface NoteEditorProps {
  stored: MentionValue
  draft: MentionValue
  onChange: (draft: MentionValue) => void
  busy: boolean
  /** Called only with a valid text that differs from the stored one. */
  onSave: (value: MentionValue) => void
  onClose: () => void
}

export function NoteEditor({ stored, draft, onChange, busy, onSave, onClose }: NoteEditorProps) {
  const value = trimMentionValue(draft)
  function save() {
    if (!value.plainText) toast.error('A note needs some text.')
    else if (value.plainText.length > MAX_NOTE_LENGTH) toast.error('A note can have at most 20,000 characters.')
    else if (isSameMentionValue(value, stored)) onClose()
    else onSave(value)
  }
  return (
    <div className="mt-1.5 flex flex-col gap-2">
      <MentionInput
        autoFocus
        ariaLabel="Edit note text"
        className="type-secondary min-h-16 rounded-lg border border-hairline-strong bg-surface-0 px-3 py-2.5"
        defaultValue={draft}
        submitOnEnter={false}
        disabled={busy}
        onChange={onChange}
        onRequestPicker={openTagPicker}
        onSubmit={save}
        onEscape={onClose}
      />
      <div className="flex gap-1.5">
        <Button size="sm" disabled={busy || !value.plainText} onClick={save}>
          Save
        </Button>
        <Button size="sm" variant="tertiary" disabled={busy} onClick={onClose}>
          Cancel
        </Button>
      </div>
    </div>
  )
}
