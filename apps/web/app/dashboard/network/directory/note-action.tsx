import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Popover, PopoverContent, PopoverTrigger } from '@zenqo/ui/layers/popover.tsx'
import type { MentionValue } from '@zenqo/ui/mentions/mention-value.ts'
import { HoverActionButton } from '@zenqo/ui/rows/hover-action-button.tsx'
import { useState } from 'react'
import { NoteComposer } from '../../people/note-composer.tsx'

const NoteGlyph = SEMANTIC_ICONS['action.note']

/** Half-written notes by contact id. They outlive their card, which unmounts on a scroll or a new order. */
export type NoteDrafts = Map<string, MentionValue>

export function NoteAction({ contactId, name, drafts }: { contactId: string; name: string; drafts: NoteDrafts }) {
  const [open, setOpen] = useState(false)
  function finish() {
    drafts.delete(contactId)
    setOpen(false)
  }
  return (
    // A click outside must not take the draft away, and Escape belongs to the composer, which asks before discarding.
    <Popover open={open} onOpenChange={(next, { reason }) => reason === 'trigger-press' && setOpen(next)}>
      <PopoverTrigger asChild>
        <HoverActionButton aria-label={`Note about ${name}`} title="Add note">
          <NoteGlyph />
        </HoverActionButton>
      </PopoverTrigger>
      <PopoverContent align="end" aria-label={`Note about ${name}`} className="w-96 border-0 p-0">
        <NoteComposer
          subject={{ kind: 'contact', id: contactId }}
          initialValue={drafts.get(contactId)}
          onChange={value => drafts.set(contactId, value)}
          onFinished={finish}
        />
      </PopoverContent>
    </Popover>
  )
}
