import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Popover, PopoverContent } from '@zenqo/ui/layers/popover.tsx'
import { HoverActionButton } from '@zenqo/ui/rows/hover-action-button.tsx'
import { useRef, useState } from 'react'
import { NoteComposer } from '../../people/note-composer.tsx'
import { useHeldCards } from './held-cards.ts'

const NoteGlyph = SEMANTIC_ICONS['action.note']

/** The layer is mounted only while it is open: each card has one, and they all render when the directory is shown. */
export function NoteAction({ contactId, name }: { contactId: string; name: string }) {
  const [isOpen, setOpen] = useState(false)
  const button = useRef<HTMLButtonElement>(null)
  useHeldCards(isOpen)
  const title = `Note about ${name}`
  return (
    <>
      <HoverActionButton
        ref={button}
        aria-label={title}
        title="Add note"
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        data-popup-open={isOpen ? '' : undefined}
        onClick={() => setOpen(!isOpen)}
      >
        <NoteGlyph />
      </HoverActionButton>
      {isOpen && (
        // A click outside must not take the draft away, and Escape belongs to the composer, which asks before discarding.
        <Popover open>
          <PopoverContent anchor={button} align="end" aria-label={title} className="w-96 border-0 p-0">
            <NoteComposer
              place="card"
              subject={{ kind: 'contact', id: contactId }}
              placeholder={`${title}… (⌘+Enter to save · @ to mention)`}
              onFinished={() => setOpen(false)}
            />
          </PopoverContent>
        </Popover>
      )}
    </>
  )
}
