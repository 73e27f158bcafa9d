import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Popover, PopoverContent, PopoverTrigger } from '@zenqo/ui/layers/popover.tsx'
import { HoverActionButton } from '@zenqo/ui/rows/hover-action-button.tsx'
import { useState } from 'react'
import { NoteComposer } from '../../people/note-composer.tsx'
import { useHeldCards } from './held-cards.ts'

const NoteGlyph = SEMANTIC_ICONS['action.note']

export function NoteAction({ contactId, name }: { contactId: string; name: string }) {
  const [isOpen, setOpen] = useState(false)
  useHeldCards(isOpen)
  const title = `Note about ${name}`
  return (
    // A click outside must not take the draft away, and Escape belongs to the composer, which asks before discarding.
    <Popover open={isOpen} onOpenChange={(next, { reason }) => reason === 'trigger-press' && setOpen(next)}>
      <PopoverTrigger asChild>
        <HoverActionButton aria-label={title} title="Add note">
          <NoteGlyph />
        </HoverActionButton>
      </PopoverTrigger>
      <PopoverContent align="end" aria-label={title} className="w-96 border-0 p-0">
        <NoteComposer
          place="card"
          subject={{ kind: 'contact', id: contactId }}
          placeholder={`${title}… (⌘+Enter to save · @ to mention)`}
          onFinished={() => setOpen(false)}
        />
      </PopoverContent>
    </Popover>
  )
}
