import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { HoverActionButton } from '@zenqo/ui/rows/hover-action-button.tsx'
import { use } from 'react'
import { CardNotesContext } from './card-notes.tsx'
import { useHeldCards } from './held-cards.ts'

const NoteGlyph = SEMANTIC_ICONS['action.note']

export function NoteAction({ contactId, name }: { contactId: string; name: string }) {
  const notes = use(CardNotesContext)
  const isOpen = notes?.openId === contactId
  useHeldCards(isOpen)
  // The card was scrolled away, and not only moved to another row.
  useLifetimeEffect(() => () => void (isOpen && notes.closeWithoutButton()), [isOpen])
  return (
    <HoverActionButton
      ref={isOpen ? notes.setButton : undefined}
      aria-label={`Note about ${name}`}
      title="Add note"
      aria-haspopup="dialog"
      aria-expanded={isOpen}
      data-popup-open={isOpen ? '' : undefined}
      onClick={() => notes?.toggle(contactId, name)}
    >
      <NoteGlyph />
    </HoverActionButton>
  )
}
