import { useDispatchCreateNote } from '@zenqo/hooks/local-actions/people.ts'
import { LinkedinGlyph } from '@zenqo/ui/icons/brand-glyphs.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import type { MentionValue } from '@zenqo/ui/mentions/mention-value.ts'
import { useState } from 'react'
import { toast } from 'sonner'
import { v7 as newId } from 'uuid'
import { openExternal } from '../../../window/website.ts'
import { profileHref } from '../../navigation/addresses.ts'
import { useLocalRouter } from '../../navigation/router.ts'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import type { KnownHeader } from '../../rail/views.ts'
import type { ContactRailContact } from '../contact-identity.ts'
import { ActionButton, ActionStrip } from '../rail-pieces/action-strip.tsx'
import { ContactRailNotePop } from './note-pop.tsx'

/** The saved contact or, while that is opening, as much as the opener knew. */
export type ShownContact = KnownHeader & Partial<ContactRailContact>

export function ContactRailActions({ contact, opening }: { contact: ShownContact; opening: boolean }) {
  const { push } = useLocalRouter()
  const { showCompose, pinPreview } = useContextPanelDispatch()
  const createNote = useDispatchCreateNote()
  const [isNoteOpen, setNoteOpen] = useState(false)
  const { id, linkedinUrl } = contact

  function toggleNote() {
    pinPreview()
    setNoteOpen(!isNoteOpen)
  }
  async function saveNote({ plainText, mentions }: MentionValue) {
    const note = { id: newId(), contactId: id, content: plainText, contentPlain: plainText, mentions: [...mentions] }
    const result = await createNote(note)
    if (result.ok) toast.success(`Saved to ${contact.firstName || contact.fullName}`)
    else toast.error(result.message || 'Could not save note')
    return result.ok
  }
  return (
    <div className="flex flex-col gap-3">
      <ActionStrip>
        <ActionButton icon={SEMANTIC_ICONS['action.profile']} label="Profile" onClick={() => push(profileHref(id))} />
        {(linkedinUrl || opening) && (
          <ActionButton
            icon={LinkedinGlyph}
            label="LinkedIn"
            disabled={!linkedinUrl}
            onClick={() => linkedinUrl && openExternal(linkedinUrl)}
          />
        )}
        <ActionButton icon={SEMANTIC_ICONS['action.note']} label="Note" active={isNoteOpen} onClick={toggleNote} />
        <ActionButton
          icon={SEMANTIC_ICONS['action.touch']}
          label="Touch"
          variant="primary"
          onClick={() => showCompose(id, undefined, 'contact-rail-touch')}
        />
      </ActionStrip>
      {isNoteOpen && <ContactRailNotePop onSave={saveNote} onClose={() => setNoteOpen(false)} />}
    </div>
  )
}
