/*
 * Draws one group as a button in the picker and decides whether it can be pressed. An unknown
 * membership, or an unknown count in a limited group, blocks the press just as a full group does.
 * The same inputs choose the note at the right and the tick.
 */
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { GroupDirectoryItem } from '../data/directory-queries.ts'
import { GroupIdentityMark } from '../group-identity-mark.tsx'

const GroupGlyph = SEMANTIC_ICONS['action.group']
const TickGlyph = SEMANTIC_ICONS['status.selection']
/** A limited group shows how full it is from this size on. */
const NEARLY_FULL = 16

export const CHOICE_ROW = cn(
  'flex h-8 w-full items-center gap-2 rounded-sm px-2 text-left text-sm -outline-offset-2 enabled:not-aria-disabled:hover:bg-surface-2',
  focusRing,
)

interface GroupChoiceProps {
  group: GroupDirectoryItem
  count: number | undefined
  /** Undefined while unknown. */
  isMember: boolean | undefined
  busy: boolean
  onAdd: () => void
}

export function GroupChoice({ group, count, isMember, busy, onAdd }: GroupChoiceProps) {
  // With a limit of 20, a count of 19 leaves room, while 20 or an unknown count does not. Null
  // means no limit.
  const hasRoom = group.memberLimit === null || (count !== undefined && count < group.memberLimit)
  // isMember must be exactly false, as accepting undefined would let a person be added before
  // their membership is known.
  const canAdd = !busy && isMember === false && hasRoom
  return (
    <button
      type="button"
      aria-pressed={isMember}
      // Not `disabled`, which would take the focus from the group that was just chosen.
      aria-disabled={!canAdd}
      className={cn(CHOICE_ROW, !isMember && 'aria-disabled:text-ink-4')}
      onClick={canAdd ? onAdd : undefined}
    >
      <span aria-hidden="true" className="flex w-4.5 shrink-0 justify-center text-ink-3">
        {group.identity === 'ordinary' ? (
          <GroupGlyph size={16} />
        ) : (
          <GroupIdentityMark kind={group.identity} size={18} />
        )}
      </span>
      <span className="min-w-0 flex-1 truncate">{group.name}</span>
      <span className="type-meta shrink-0 text-ink-4">
        {isMember === undefined ? 'Unknown' : capacityText(group.memberLimit, count)}
      </span>
      {isMember && <TickGlyph aria-hidden="true" size={16} className="shrink-0 text-brand" />}
    </button>
  )
}

/**
 * Null leaves the note empty. For a limit of 20, a count of 15 shows nothing and 16 shows 16/20.
 */
function capacityText(limit: number | null, count: number | undefined): string | null {
  if (limit === null) return null
  if (count === undefined) return 'Checking capacity'
  return count >= NEARLY_FULL ? `${count}/${limit}` : null
}
