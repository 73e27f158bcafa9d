/*
 * Draws one person as a checkbox row. A current member appears checked but can't be toggled, so
 * this row can add people and never remove them. For others the parent owns the tick and hears of
 * a click through onToggle. Pressing the mouse leaves the focus where it was, which keeps the
 * search ready for typing.
 */
import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { PickerPerson } from './picker-queries.ts'

const CheckGlyph = SEMANTIC_ICONS['status.selection']

export interface PickerRowProps {
  person: PickerPerson
  isTicked: boolean
  disabled: boolean
  onToggle: () => void
}

export function PickerRow({ person, isTicked, disabled, onToggle }: PickerRowProps) {
  // An empty name gets the fallback as well as null, so the label and the avatar have text to use.
  const name = person.full_name || 'Unnamed person'
  const isMember = person.member_id !== null
  // A member counts as checked without being in the selection, so existing members don't add to
  // the number to be added. Only unchecked rows fade when disabled, which keeps ticked people
  // readable while the picker is locked.
  const checked = isMember || isTicked
  return (
    <button
      type="button"
      role="checkbox"
      aria-checked={checked}
      aria-label={isMember ? `${name}, already in group` : name}
      disabled={disabled || isMember}
      className={cn(
        'flex h-16 w-full items-center gap-3.5 rounded-lg px-3 text-left -outline-offset-2 transition-colors enabled:hover:bg-surface-2',
        focusRing,
        disabled && !checked && 'opacity-(--state-disabled-opacity)',
      )}
      onMouseDown={event => {
        // The cursor stays in the search for the next name, whose first space would untick this person.
        event.preventDefault()
        // Selecting the search text lets the next typed name replace it without clearing the field
        // first. When the focus is not in an input, nothing is selected.
        if (document.activeElement instanceof HTMLInputElement) document.activeElement.select()
      }}
      onClick={onSingleClick(onToggle)}
    >
      <PersonAvatar name={name} seed={person.id} src={person.photo_url} pixels={44} />
      <span className="flex min-w-0 flex-1 flex-col">
        <span className="truncate text-[14px] leading-5 font-semibold text-ink-1">{name}</span>
        <span className="type-secondary truncate text-ink-3">
          {[person.current_title, person.current_company_name].filter(Boolean).join(' · ')}
        </span>
      </span>
      <span
        aria-hidden="true"
        className={cn(
          'grid size-5 shrink-0 place-items-center rounded-full',
          checked ? 'bg-brand text-brand-on' : 'border-[1.5px] border-ink-5',
          isMember && 'opacity-40',
        )}
      >
        {checked && <CheckGlyph size={12} strokeWidth={3} />}
      </span>
    </button>
  )
}
