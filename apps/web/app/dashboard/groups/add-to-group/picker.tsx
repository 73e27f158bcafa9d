/*
 * Lists the user's groups for one person, filtered by name, and adds the person to one of them or
 * to a new group. useGroupChoices supplies what the rows show and useAddToGroup does the writing;
 * its busy flag blocks the rows and the new-group field together. Groups, membership and counts
 * each have their own retry notice, so one can be retried without the others. NewGroupField keeps
 * its own text and learns through a callback when to close.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { Input } from '@zenqo/ui/forms/input.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { type KeyboardEvent, useState } from 'react'
import { RetryNotice } from '../../pieces/retry-notice.tsx'
import type { IsCurrent } from '../data/use-scope-guard.ts'
import { CHOICE_ROW, GroupChoice } from './group-choice.tsx'
import { useAddToGroup } from './use-add-to-group.ts'
import { useGroupChoices } from './use-group-choices.ts'

const AddGlyph = SEMANTIC_ICONS['action.add']
const NOTE = 'type-secondary px-3 py-1.5 text-ink-3'
const FIELD = 'h-8 text-sm'

interface PickerProps {
  contactId: string
  /**
   * Passed on to the writes, which check it after each request.
   */
  isCurrent: IsCurrent
  onClose: () => void
}

export function Picker({ contactId, isCurrent, onClose }: PickerProps) {
  const { directory, counting, membership, membershipKnown, memberOf } = useGroupChoices(contactId)
  const { busy, error, add, createAndAdd } = useAddToGroup(contactId, isCurrent)
  const [filter, setFilter] = useState('')
  // A blank filter gives an empty needle, which every name includes, so all groups show.
  const needle = filter.trim().toLowerCase()
  const groups = directory.items.filter(({ name }) => name.toLowerCase().includes(needle))
  return (
    <>
      <header className="flex items-center justify-between pt-1.5 pr-1.5 pl-3">
        <h2 className="type-label text-ink-2">Add to groups</h2>
        <Button variant="tertiary" size="sm" onClick={onSingleClick(onClose)}>
          Done
        </Button>
      </header>
      <div className="px-2 py-1">
        <Input
          autoFocus
          aria-label="Find a group"
          placeholder="Find a group…"
          className={FIELD}
          value={filter}
          onChange={event => setFilter(event.target.value)}
        />
      </div>
      {membership.error && (
        <RetryNotice className={NOTE} retryLabel="Retry membership" onRetry={membership.refetch}>
          Membership could not load.
        </RetryNotice>
      )}
      {!membership.error && !membershipKnown && (
        // Every row says it too, and a line that comes and goes would move them under the pointer.
        <p role="status" className="sr-only">
          Checking group membership
        </p>
      )}
      {counting.error && (
        <RetryNotice className={NOTE} retryLabel="Retry counts" onRetry={counting.retry}>
          Group counts could not refresh.
        </RetryNotice>
      )}
      <div className="max-h-64 overflow-y-auto p-1">
        {directory.error && (
          <RetryNotice className={NOTE} retryLabel="Retry groups" onRetry={directory.retry}>
            Groups could not load.
          </RetryNotice>
        )}
        {groups.length === 0 && !directory.error && (
          <p className={NOTE}>{emptyText(directory.isLoading || directory.isAcquiring, needle)}</p>
        )}
        {groups.map(group => (
          <GroupChoice
            key={group.id}
            group={group}
            count={counting.counts.get(group.id)}
            isMember={membershipKnown ? memberOf.has(group.id) : undefined}
            busy={busy}
            onAdd={() => add(group)}
          />
        ))}
      </div>
      <footer className="border-t border-hairline p-1">
        <NewGroupField disabled={busy || !membershipKnown} onCreate={createAndAdd} />
      </footer>
      {error && (
        <p role="alert" className={cn(NOTE, 'text-danger')}>
          {error}
        </p>
      )}
    </>
  )
}

/**
 * Loading comes first, so that an empty list is not called 'No groups yet.' before the directory
 * has been read. After that, the needle tells a filter without hits from a user without groups.
 */
function emptyText(isLoading: boolean, needle: string): string {
  if (isLoading) return 'Loading groups'
  return needle ? 'No matches.' : 'No groups yet.'
}

interface NewGroupFieldProps {
  disabled: boolean
  /**
   * Calls onAdded only once the group exists and the person is in it.
   */
  onCreate: (name: string, onAdded: () => void) => void
}

/**
 * Switches between a button and a text field. Pressing the button sets the name to an empty
 * string, which is not null, so the field opens blank.
 */
function NewGroupField({ disabled, onCreate }: NewGroupFieldProps) {
  /** Null while the button shows. */
  const [name, setName] = useState<string | null>(null)
  if (name === null) {
    return (
      <button
        type="button"
        disabled={disabled}
        className={cn(CHOICE_ROW, 'disabled:text-ink-4')}
        onClick={() => setName('')}
      >
        <AddGlyph aria-hidden="true" size={16} className="w-4.5 text-ink-3" />
        New group
      </button>
    )
  }
  // Spaces alone trim to an empty string, and Enter then does nothing.
  const trimmed = name.trim()
  function handleKey(event: KeyboardEvent) {
    // While an input method is composing, Enter and Escape belong to it and must neither create a
    // group nor close the field.
    if (event.nativeEvent.isComposing) return
    // The field closes from the callback, not here. If the creation or the addition fails, the
    // typed name stays.
    if (event.key === 'Enter' && trimmed) onCreate(trimmed, () => setName(null))
    if (event.key !== 'Escape') return
    // Escape leaves the field and keeps the menu open.
    event.stopPropagation()
    // Drops the typed text as well, since the name is the only state.
    setName(null)
  }
  return (
    <Input
      autoFocus
      aria-label="New group name"
      placeholder="New group name"
      className={FIELD}
      disabled={disabled}
      value={name}
      onChange={event => setName(event.target.value)}
      onKeyDown={handleKey}
    />
  )
}
