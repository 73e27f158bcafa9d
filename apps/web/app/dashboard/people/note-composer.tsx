import { holdsSecret } from '@zenqo/contracts/holds-secret.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useDispatchNoteActions } from '@zenqo/hooks/local-actions/people.ts'
import { readUnsavedInput } from '@zenqo/hooks/unsaved-input.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import type { MentionInputHandle } from '@zenqo/ui/mentions/mention-input.tsx'
import {
  EMPTY_VALUE,
  isSameMentionValue,
  type MentionValue,
  trimMentionValue,
} from '@zenqo/ui/mentions/mention-value.ts'
import { type RefObject, useEffect, useState } from 'react'
import { toast } from 'sonner'
import { v7 as newId } from 'uuid'
import { ComposerBox } from '../pieces/composer-box.tsx'
import { useComposerText } from '../pieces/use-composer-text.ts'
import { openTagPicker } from '../shell-signals/mention-picker.ts'
import { noteFields } from './notes/note-text.ts'
import { useNoteRescue } from './notes/use-note-rescue.ts'

const SECRET_REFUSED = 'That note was not saved: it looks like it holds a password, a code or a card number.'
export const DISCARD_QUESTION = 'Discard this note draft?'
const LABELS = { save: 'Save note', discard: 'Discard note', discardQuestion: DISCARD_QUESTION }

interface NoteSubject {
  kind: 'contact' | 'company'
  id: string
}

/** Names the unsaved new note, which the subject's page, card and rail share. */
export const newNoteField = ({ kind, id }: NoteSubject) => `new-note.page.${kind}.${id}`

/** Another place may have gone on with the note, or saved it, while this one was hidden. */
export function useLatestNote(input: RefObject<MentionInputHandle | null>, field: string) {
  const scope = useDashboardScope()
  useEffect(() => {
    if (!scope || !input.current) return
    const latest = readUnsavedInput<MentionValue>(scope, field) ?? EMPTY_VALUE
    if (!isSameMentionValue(latest, input.current.getValue())) input.current.reset(latest)
  }, [scope, input, field])
}

export interface NoteComposerProps {
  subject: NoteSubject
  /** Called after a save and after a discard. */
  onFinished?: () => void
  /** Each new value above 0 moves the focus into the input. */
  focusRequest?: number
  placeholder?: string
  autoFocus?: boolean
}

export function NoteComposer({
  subject,
  onFinished,
  focusRequest = 0,
  placeholder = 'Write a note… (⌘+Enter to save · @ to mention)',
  autoFocus = true,
}: NoteComposerProps) {
  const notes = useDispatchNoteActions(subject.kind === 'company' ? 'companyNote' : 'note')
  const field = newNoteField(subject)
  const { input, value, busy, ...text } = useComposerText({ field, initial: EMPTY_VALUE, onFinished })
  useLatestNote(input, field)
  useNoteRescue(subject.kind === 'contact' ? field : null, 'note.create', subject.id)
  const [isRefused, setRefused] = useState(false)
  const isBlank = value.plainText.trim() === ''

  useLifetimeEffect(() => {
    if (focusRequest > 0) input.current?.focus()
  }, [focusRequest])

  function save() {
    const note = trimMentionValue(value)
    if (!note.plainText) return
    if (holdsSecret(note.plainText)) return setRefused(true)
    void text.save(async () => {
      const result = await notes.create({ id: newId(), subjectId: subject.id, ...noteFields(note) })
      if (!result.ok) toast.error(result.message || 'Could not save note.')
      return result.ok
    })
  }

  return (
    <ComposerBox
      input={{
        ref: input,
        ariaLabel: 'New note',
        placeholder,
        autoFocus,
        defaultValue: value,
        className: 'type-secondary min-h-10',
        onChange(next) {
          text.change(next)
          setRefused(false)
        },
        onRequestPicker: openTagPicker,
      }}
      labels={LABELS}
      busy={busy}
      isBlank={isBlank}
      isDirty={!isBlank}
      isClosable={onFinished !== undefined}
      onSave={save}
      onDiscard={text.discard}
    >
      {isRefused && (
        <p role="alert" className="type-caption text-danger">
          {SECRET_REFUSED}
        </p>
      )}
    </ComposerBox>
  )
}
