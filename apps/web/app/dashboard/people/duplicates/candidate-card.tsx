import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { Candidate } from './duplicate-items.ts'
import { ChannelMark } from './marks.tsx'

const CheckGlyph = SEMANTIC_ICONS['status.selection']
const CARD = 'flex items-center gap-3 rounded-lg border border-hairline p-3 text-left'

export interface CandidateCardProps {
  candidate: Candidate
  isPicked: boolean
  /** Absent when there is nothing to choose between. */
  onPick: (() => void) | undefined
}

export function CandidateCard({ candidate, isPicked, onPick }: CandidateCardProps) {
  const { name, photoUrl, role, place, linkedinHandle } = candidate
  const person = (
    <>
      <PersonAvatar pixels={40} name={name} src={photoUrl} className="self-start" />
      <span className="type-caption flex min-w-0 flex-1 flex-col gap-0.5 text-ink-3">
        <span className="type-row-dense truncate text-ink-1">{name}</span>
        {role && <span className="text-ink-2">{role}</span>}
        {place && <span>{place}</span>}
        {linkedinHandle && (
          <span className="flex items-center gap-1.5">
            <ChannelMark channel="linkedin" size={12} />
            <span className="truncate">{linkedinHandle}</span>
          </span>
        )}
      </span>
    </>
  )
  if (!onPick) return <div className={CARD}>{person}</div>
  return (
    <button
      type="button"
      role="radio"
      aria-checked={isPicked}
      className={cn(CARD, 'transition-colors hover:bg-surface-1 aria-checked:border-ink-4', focusRing)}
      onClick={onPick}
    >
      {person}
      <span
        className={cn(
          'grid size-5 shrink-0 place-items-center rounded-full',
          isPicked ? 'bg-brand text-brand-on' : 'border border-hairline-strong',
        )}
      >
        {isPicked && <CheckGlyph aria-hidden="true" size={12} />}
      </span>
    </button>
  )
}
