/*
 * Lets the user write a new note on a contact or a company. The typed text lives in an unsaved
 * input whose name combines place, kind and subject, so composers in different places don't
 * overwrite each other. Saving trims the text, refuses it if it seems to hold a secret, and
 * otherwise creates the note through the local note actions. For contacts, a rescue hook looks
 * after text left behind when the contact is gone.
 */
import { holdsSecret } from '@zenqo/contracts/holds-secret.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useDispatchNoteActions } from '@zenqo/hooks/local-actions/people.ts'
import { readUnsavedInput } from '@zenqo/hooks/unsaved-input.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { EMPTY_VALUE, type MentionValue, trimMentionValue } from '@zenqo/ui/mentions/mention-value.ts'
import { useState } from 'react'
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

type NotePlace = 'page' | 'card' | 'rail'

/** Names the unsaved new note. */
export const newNoteField = ({ kind, id }: NoteSubject, place: NotePlace) => `new-note.${place}.${kind}.${id}`

export interface NoteComposerProps {
  subject: NoteSubject
  /** Each place keeps an unsaved note of its own. Default: the subject's page. */
  place?: NotePlace
  /** Called after a save and after a discard. */
  onFinished?: () => void
  /** Each new value above 0 moves the focus into the input. */
  focusRequest?: number
  placeholder?: string
  autoFocus?: boolean
}

export function NoteComposer({
  subject,
  place = 'page',
  onFinished,
  focusRequest = 0,
  placeholder = 'Write a note… (⌘+Enter to save · @ to mention)',
  autoFocus = true,
}: NoteComposerProps) {
  const scope = useDashboardScope()
  const notes = useDispatchNoteActions(subject.kind === 'company' ? 'companyNote' : 'note')
  const field = newNoteField(subject, place)
  const { input, value, busy, ...text } = useComposerText({ field, initial: EMPTY_VALUE, onFinished })
  // Only contacts are watched: the lookup for `note.create` searches the contacts table, where a
  // company's id would find nothing and its draft would be taken for lost.
  useNoteRescue(subject.kind === 'contact' ? field : null, 'note.create', subject.id)
  const [isRefused, setRefused] = useState(false)
  const isBlank = value.plainText.trim() === ''

  // A request of 0 means that nobody has asked for focus. For a later one, unsaved text stored
  // under this field is loaded first, but only into a blank input, so that it can't replace what
  // the user is typing.
  useLifetimeEffect(() => {
    if (focusRequest === 0) return
    const handedOver = isBlank && readUnsavedInput<MentionValue>(scope, field)
    if (handedOver) input.current?.reset(handedOver)
    input.current?.focus()
  }, [focusRequest])

  // The checks run before the save starts, so a blank or refused note never reaches
  // `notes.create`, and refused text stays in the input for the user to change.
  function save() {
    const note = trimMentionValue(value)
    if (!note.plainText) return
    if (holdsSecret(note.plainText)) return setRefused(true)
    void text.save(async () => {
      // The id is made inside the callback, so each attempt that runs it creates a note under a
      // fresh id.
      const result = await notes.create({ id: newId(), subjectId: subject.id, ...noteFields(note) })
      if (!result.ok) toast.error(result.message || 'Could not save note.')
      // Tells `text.save` whether the note was stored; a failure has already been shown as a
      // toast.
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
          // The refusal was about the earlier text. Any edit removes it, and the next save checks
          // again.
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
