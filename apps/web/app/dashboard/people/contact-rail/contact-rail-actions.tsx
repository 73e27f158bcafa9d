import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useDispatchCreateNote } from '@zenqo/hooks/local-actions/people.ts'
import { moveUnsavedInput } from '@zenqo/hooks/unsaved-input.ts'
import { LinkedinGlyph } from '@zenqo/ui/icons/brand-glyphs.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import type { MentionValue } from '@zenqo/ui/mentions/mention-value.ts'
import { useRef, useState } from 'react'
import { toast } from 'sonner'
import { v7 as newId } from 'uuid'
import { openExternal } from '../../../window/website.ts'
import { profileHref } from '../../navigation/addresses.ts'
import { focusAgain, isFocusLost } from '../../navigation/keep-focus.ts'
import { useLocalRouter } from '../../navigation/router.ts'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import type { KnownHeader } from '../../rail/views.ts'
import type { ContactRailContact } from '../contact-identity.ts'
import { newNoteField } from '../note-composer.tsx'
import { noteFields } from '../notes/note-text.ts'
import { ActionButton, ActionStrip } from '../rail-pieces/action-strip.tsx'
import { ContactRailNotePop } from './note-pop.tsx'

/** The saved contact or, while that is opening, as much as the opener knew. */
export type ShownContact = KnownHeader & Partial<ContactRailContact>

export function ContactRailActions({ contact, opening }: { contact: ShownContact; opening: boolean }) {
  const scope = useDashboardScope()
  const { push } = useLocalRouter()
  const { showCompose, pinPreview } = useContextPanelDispatch()
  const createNote = useDispatchCreateNote()
  const [isNoteOpen, setNoteOpen] = useState(false)
  const root = useRef<HTMLDivElement>(null)
  const noteButton = useRef<HTMLButtonElement>(null)
  const { id, linkedinUrl } = contact

  const hasFocus = () => root.current?.contains(document.activeElement)
  /** Whether the user has gone on writing elsewhere, and comes back to the note. */
  const comesBack = useRef(false)
  function toggleNote() {
    pinPreview()
    const note = comesBack.current && root.current?.querySelector<HTMLElement>('[contenteditable]')
    if (note) focusAgain(note)
    else setNoteOpen(!isNoteOpen)
  }
  function closeNote() {
    // The text field is about to go, and the focus with it.
    if (isFocusLost() || hasFocus()) noteButton.current!.focus()
    setNoteOpen(false)
  }
  function openProfile() {
    const subject = { kind: 'contact', id } as const
    const goesOn = isNoteOpen && moveUnsavedInput(scope, newNoteField(subject, 'rail'), newNoteField(subject, 'page'))
    if (goesOn) setNoteOpen(false)
    push(profileHref(id, { compose: goesOn && 'note' }))
  }
  async function saveNote(value: MentionValue) {
    const result = await createNote({ id: newId(), contactId: id, ...noteFields(value) })
    if (result.ok) toast.success(`Saved to ${contact.firstName || contact.fullName}`)
    else toast.error(result.message || 'Could not save note')
    return result.ok
  }
  return (
    <div ref={root} className="flex flex-col gap-3">
      <ActionStrip>
        <ActionButton icon={SEMANTIC_ICONS['action.profile']} label="Profile" onClick={openProfile} />
        {(linkedinUrl || opening) && (
          <ActionButton
            icon={LinkedinGlyph}
            label="LinkedIn"
            disabled={!linkedinUrl}
            onClick={() => linkedinUrl && openExternal(linkedinUrl)}
          />
        )}
        <ActionButton
          ref={noteButton}
          icon={SEMANTIC_ICONS['action.note']}
          label="Note"
          active={isNoteOpen}
          onPointerDown={() => (comesBack.current = !hasFocus())}
          onClick={toggleNote}
        />
        <ActionButton
          icon={SEMANTIC_ICONS['action.touch']}
          label="Touch"
          variant="primary"
          onClick={() => showCompose(id, undefined, 'contact-rail-touch')}
        />
      </ActionStrip>
      {isNoteOpen && <ContactRailNotePop contactId={id} onSave={saveNote} onClose={closeNote} />}
    </div>
  )
}
