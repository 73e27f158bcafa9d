import type { PersonReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { decodeIdentityText } from '@zenqo/contracts/identity-text.ts'
import { safeLinkedInProfileUrl } from '@zenqo/contracts/linkedin/addresses.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'

interface PersonMiniCardProps {
  person: PersonReference
  onOpen: (person: PersonReference) => void
}

/** The card that a hovered person chip shows. */
export function PersonMiniCard({ person, onOpen }: PersonMiniCardProps) {
  const { name, headline, photoUrl } = decodeIdentityText(person)
  const canOpen = person.kind === 'contact' || safeLinkedInProfileUrl(person.profileUrl) !== null
  return (
    <div role="group" aria-label={name} className="max-w-80 min-w-60 rounded-xl bg-surface-3 shadow-popover">
      <div className="flex items-center gap-3 p-3">
        <PersonAvatar name={name} src={photoUrl} size="lg" />
        <div className="min-w-0">
          <p className="type-row truncate text-ink-1">{name}</p>
          {headline && <p className="type-caption mt-0.5 line-clamp-2 text-ink-3">{headline}</p>}
        </div>
      </div>
      {canOpen && (
        <div className="border-t border-hairline p-1.5">
          <Button variant="tertiary" size="sm" shape="form" className="w-full" onClick={() => onOpen(person)}>
            Open profile
          </Button>
        </div>
      )}
    </div>
  )
}
