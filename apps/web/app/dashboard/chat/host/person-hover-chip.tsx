import type { PersonReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { matchesMedia } from '@zenqo/ui/appearance/media-query.ts'
import { Popover, PopoverAnchor, PopoverContent } from '@zenqo/ui/layers/popover.tsx'
import { after } from '@zenqo/ui/loading/after.ts'
import { useEffect, useState } from 'react'
import { usePrepareContacts } from '../../rail/contact-preparation.ts'
import { useDebouncedHoverPanel } from '../../rail/use-debounced-hover-panel.ts'
import { PersonChip } from '../chips/person-chip.tsx'
import { PersonMiniCard } from '../chips/person-mini-card.tsx'

/** Time for the pointer to cross from the chip to its card. */
const PREVIEW_CLOSE_GRACE_MS = 120
const CAN_HOVER = '(hover: hover) and (pointer: fine)'

interface ChatPersonHoverChipProps {
  person: PersonReference
  onOpen: (person: PersonReference) => void
}

export function ChatPersonHoverChip({ person, onOpen }: ChatPersonHoverChipProps) {
  const [card, setCard] = useState<'closed' | 'open' | 'closing'>('closed')
  const hover = useDebouncedHoverPanel()
  usePrepareContacts([person.kind === 'contact' ? person.contactId : null])
  useEffect(() => (card === 'closing' ? after(PREVIEW_CLOSE_GRACE_MS, () => setCard('closed')) : undefined), [card])

  const scheduleShow = () => hover.handlePreviewHover(() => matchesMedia(CAN_HOVER) && setCard('open'))
  function scheduleClose() {
    hover.cancelHover()
    setCard(current => (current === 'open' ? 'closing' : current))
  }
  function open() {
    hover.cancelHover()
    setCard('closed')
    onOpen(person)
  }

  return (
    <Popover open={card !== 'closed'} onOpenChange={isOpen => !isOpen && setCard('closed')}>
      <PopoverAnchor asChild>
        {/* Not while the pointer crosses it: the card would lie over the name that is meant. */}
        <span
          onPointerEnter={scheduleShow}
          onPointerMove={() => card === 'closed' && scheduleShow()}
          onPointerLeave={scheduleClose}
        >
          <PersonChip person={person} onOpen={open} />
        </span>
      </PopoverAnchor>
      <PopoverContent
        side="top"
        align="start"
        sideOffset={8}
        initialFocus={false}
        finalFocus={false}
        aria-label={person.name}
        className="w-auto overflow-visible rounded-xl border-0 p-0 shadow-none"
        onPointerEnter={() => setCard('open')}
        onPointerLeave={scheduleClose}
      >
        <PersonMiniCard person={person} onOpen={open} />
      </PopoverContent>
    </Popover>
  )
}
