/*
 * Shows the chosen group on a pill and opens a popover list to choose another. The caller owns the
 * selection, while the picker holds just the open state and the filter text. Each render derives
 * the rows from the props and that text, and a click on a row goes through `choose`, which reports
 * the id and resets the popover.
 */
import { ActionPill } from '@zenqo/ui/buttons/action-pill.tsx'
import { Input } from '@zenqo/ui/forms/input.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Popover, PopoverContent, PopoverTrigger } from '@zenqo/ui/layers/popover.tsx'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { useState } from 'react'
import { walkOptions } from '../../../pieces/walk-options.ts'
import { formatCount } from '../tiles/copy.ts'

/** From this many groups on, the picker has a search field. */
const FILTER_FROM = 8
const COPY = { all: 'All groups', find: 'Find a group', none: 'No group matches' }
const TickGlyph = SEMANTIC_ICONS['status.selection']

export interface GroupPickerProps {
  lists: readonly { id: string; name: string }[]
  /** Group id to the number of its members on the map. */
  listCounts: ReadonlyMap<string, number>
  /**
   * Null stands for all groups.
   */
  selectedListId: string | null
  onSelectList: (id: string | null) => void
}

export function GroupPicker({ lists, listCounts, selectedListId, onSelectList }: GroupPickerProps) {
  const [open, setOpen] = useState(false)
  const [filter, setFilter] = useState('')
  const hasFilter = lists.length >= FILTER_FROM
  // Text left from a longer list must not hide groups once the field is gone, so below 8 groups
  // the query is empty. An empty query matches every name and also brings up the "All groups" row.
  const query = hasFilter ? filter.trim().toLowerCase() : ''
  // Undefined for null and also for an id that is not in `lists`; the pill then reads "All groups"
  // and is not highlighted.
  const selected = lists.find(({ id }) => id === selectedListId)
  // Largest groups first, ties by name. A group without an entry in `listCounts` stays listed with
  // 0. The sort works on the new array from `map`, so the prop keeps its order.
  const matches = lists
    .filter(({ name }) => name.toLowerCase().includes(query))
    .map(({ id, name }) => ({ id, name, count: listCounts.get(id) ?? 0 }))
    .sort((a, b) => b.count - a.count || a.name.localeCompare(b.name))

  // Closing the popover without a choice goes through `setOpen` alone, so the filter text is then
  // still there on the next opening.
  function choose(id: string | null) {
    onSelectList(id)
    setOpen(false)
    setFilter('')
  }
  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <ActionPill aria-label="Filter map by group" selected={selected !== undefined}>
          <span className="max-w-44 truncate">{selected?.name ?? COPY.all}</span> ▾
        </ActionPill>
      </PopoverTrigger>
      <PopoverContent side="top" sideOffset={10} className="flex w-64 flex-col gap-1.5 p-1.5" onKeyDown={walkOptions}>
        {hasFilter && (
          <Input
            aria-label={COPY.find}
            placeholder={COPY.find}
            value={filter}
            onChange={event => setFilter(event.target.value)}
          />
        )}
        <div role="listbox" aria-label="Groups" className="max-h-72 overflow-y-auto">
          {!query && (
            <GroupOption label={COPY.all} count={null} active={selectedListId === null} onChoose={() => choose(null)} />
          )}
          {matches.map(({ id, name, count }) => (
            <GroupOption
              key={id}
              label={name}
              count={count}
              active={id === selectedListId}
              onChoose={() => choose(id)}
            />
          ))}
          {matches.length === 0 && <p className="type-secondary px-2.5 py-2 text-ink-3">{COPY.none}</p>}
        </div>
      </PopoverContent>
    </Popover>
  )
}

interface GroupOptionProps {
  label: string
  /**
   * Null leaves the number out, as for "All groups"; a 0 is shown.
   */
  count: number | null
  active: boolean
  onChoose: () => void
}

/**
 * The tick's box is rendered for inactive rows too, so that labels and counts stay aligned when
 * the selection changes.
 */
const GroupOption = ({ label, count, active, onChoose }: GroupOptionProps) => (
  <button
    type="button"
    role="option"
    aria-selected={active}
    className={`type-secondary flex h-8 w-full cursor-pointer items-center gap-2 rounded-md px-2.5 text-left -outline-offset-2 hover:bg-tab-pill ${focusRing}`}
    onClick={onChoose}
  >
    <span className="min-w-0 flex-1 truncate">{label}</span>
    {count !== null && <span className="type-caption text-ink-3 tabular-nums">{formatCount(count)}</span>}
    <span className="size-3.5 shrink-0 text-brand">{active && <TickGlyph aria-hidden="true" size={14} />}</span>
  </button>
)
