/*
 * Lets the user search for people, tick them and add them to one group. The sheet owns the dialog
 * frame, and the picker inside it owns the search, the selection and the adding. The picker is
 * keyed by scope and group, so a change of either discards its search and ticks. Escape and
 * outside clicks reach the dialog first, which passes them through a ref to the picker, since only
 * the picker knows whether there are ticks to lose. The Cancel button skips that question and
 * closes directly.
 */
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { ConfirmDialog } from '@zenqo/ui/layers/confirm-dialog.tsx'
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '@zenqo/ui/layers/dialog.tsx'
import { type ReactNode, type RefObject, useImperativeHandle, useRef, useState } from 'react'
import { useSteadyWindow } from '../../lists/use-steady-window.ts'
import { FindField } from '../../pieces/find-field.tsx'
import { RetryNotice } from '../../pieces/retry-notice.tsx'
import { useBusy } from '../../pieces/use-busy.ts'
import { type IsCurrent, useScopeGuard } from '../data/use-scope-guard.ts'
import { ErrorLine } from '../list/error-line.tsx'
import { GroupWindow, type GroupWindowProps } from '../list/group-window.tsx'
import type { PickerPerson } from './picker-queries.ts'
import { PickerRow } from './picker-row.tsx'
import { type Capacity, describeSelection, roomIn } from './selection.ts'
import { usePickerPeople } from './use-picker-people.ts'
import { useSelection } from './use-selection.ts'

const SEARCH_LABEL = 'Search your network'

interface PickedGroup extends Capacity {
  groupId: string
  groupName: string
}

export interface AddPeopleSheetProps extends PickedGroup {
  open: boolean
  onOpenChange: (open: boolean) => void
}

export function AddPeopleSheet({ open, onOpenChange, ...group }: AddPeopleSheetProps) {
  const { scopeKey, isCurrent } = useScopeGuard()
  const close = () => onOpenChange(false)
  // Filled by the picker while it is mounted. Without a scope key there is no picker, the ref is
  // null, and the dialog falls back to a plain close.
  const dismiss = useRef<() => void>(null)
  return (
    <Dialog open={open} onOpenChange={() => (dismiss.current ?? close)()}>
      <DialogContent className="h-[min(740px,100dvh-96px)] max-w-130 gap-3 overflow-hidden">
        <DialogHeader>
          <DialogTitle className="truncate">Add people to {group.groupName}</DialogTitle>
        </DialogHeader>
        {scopeKey && (
          <Picker
            key={`${scopeKey} ${group.groupId}`}
            group={group}
            dismissRef={dismiss}
            isCurrent={isCurrent}
            onClose={close}
          />
        )}
      </DialogContent>
    </Dialog>
  )
}

interface PickerProps {
  group: PickedGroup
  /** Receives what Escape and a click outside do. */
  dismissRef: RefObject<(() => void) | null>
  isCurrent: IsCurrent
  onClose: () => void
}

const personKey = (person: PickerPerson) => person.id

function Picker({ group, dismissRef, isCurrent, onClose }: PickerProps) {
  const { busy, run } = useBusy()
  const [isAsking, setAsking] = useState(false)
  // Text and offset share one state so that new text resets the offset in the same update. Set
  // apart, they could ask for a late page of a search that has just begun.
  const [{ search, offset }, setQuery] = useState({ search: '', offset: 0 })
  const people = usePickerPeople(group.groupId, search, offset)
  const { selection, error, toggle, addAll } = useSelection(group.groupId, group.groupName, isCurrent)
  const room = roomIn(group)
  // Until membership is known, a row can't tell whether its person is already in the group, so
  // ticking and adding both wait.
  const isLocked = busy || !people.knowsMembership
  // The size is checked again here because the room can shrink after the ticks were made. With 3
  // ticked and room for only 2, Add stays disabled until one is unticked.
  const canAdd = selection.size > 0 && selection.size <= room && !isLocked
  const addLabel = selection.size > 0 ? `Add ${selection.size}` : 'Add'

  // There is no dependency list, so each render installs a handler that sees the current busy flag
  // and selection.
  useImperativeHandle(dismissRef, () => () => {
    // It stays open while adding: the create dialog deletes a group that is still empty when its picker closes.
    if (busy) return
    // Ticks exist only in this picker until they are added, so closing with some of them asks
    // first. With none there is nothing to lose.
    if (selection.size > 0) setAsking(true)
    else onClose()
  })

  // Closes only on success. After a failure the sheet stays open, with the hook's error shown
  // above the footer.
  async function addAndClose() {
    const isAdded = await addAll()
    if (isAdded) onClose()
  }

  // A full selection disables only the unticked rows. With room for 3 and 3 ticked, those 3 can
  // still be unticked to make way for others.
  const renderPerson = (person: PickerPerson) => (
    <PickerRow
      person={person}
      isTicked={selection.has(person.id)}
      disabled={isLocked || (!selection.has(person.id) && selection.size >= room)}
      onToggle={() => toggle(person.id)}
    />
  )

  return (
    <>
      <FindField
        label={SEARCH_LABEL}
        placeholder={people.networkTotal ? `Search ${people.networkTotal.toLocaleString()} people` : SEARCH_LABEL}
        value={search}
        onChange={text => setQuery({ search: text, offset: 0 })}
      />
      <div className="-mx-3 min-h-0 flex-1">
        <PickerBody people={people} isSearching={search.trim() !== ''}>
          <PeopleWindow
            key={people.foundBy}
            people={people}
            onOffset={next => {
              // Each setQuery call passes a new object and so renders again, even with equal
              // values; a repeated request for the current offset is dropped here.
              if (next !== offset) setQuery({ search, offset: next })
            }}
            renderRow={renderPerson}
          />
        </PickerBody>
      </div>
      <ErrorLine error={error} />
      <DialogFooter>
        <p role="status" className="type-secondary flex-1 text-ink-3 tabular-nums">
          {describeSelection(selection.size, group, people.networkTotal)}
        </p>
        <Button variant="secondary" disabled={busy} onClick={onClose}>
          Cancel
        </Button>
        <Button disabled={!canAdd} onClick={() => void run(addAndClose)}>
          {busy ? 'Adding' : addLabel}
        </Button>
      </DialogFooter>
      <ConfirmDialog
        open={isAsking}
        danger
        title="Discard your changes?"
        cancelLabel="Keep editing"
        confirmLabel="Discard changes"
        onCancel={() => setAsking(false)}
        onConfirm={onClose}
      />
    </>
  )
}

interface PeopleWindowProps extends Pick<GroupWindowProps<PickerPerson>, 'onOffset' | 'renderRow'> {
  people: ReturnType<typeof usePickerPeople>
}

/**
 * Its key is foundBy, so another value there mounts a fresh list instead of carrying over the old
 * scroll state. No scroll parent is passed, so the list scrolls by itself within the sheet.
 */
function PeopleWindow({ people, ...list }: PeopleWindowProps) {
  const { items, offset, total, pointerHandlers } = useSteadyWindow({ ...people, items: people.rows })
  return (
    <div className="h-full" {...pointerHandlers}>
      <GroupWindow ariaLabel="People" rows={items} offset={offset} total={total} rowKey={personKey} {...list} />
    </div>
  )
}

interface PickerBodyProps {
  people: ReturnType<typeof usePickerPeople>
  isSearching: boolean
  children: ReactNode
}

function PickerBody({ people, isSearching, children }: PickerBodyProps) {
  // An error comes before the rows, so it replaces the list even when some people are loaded.
  if (people.error) {
    return (
      <RetryNotice retryLabel="Retry" onRetry={people.retry} className="justify-center py-10">
        People could not load.
      </RetryNotice>
    )
  }
  // A total above zero is enough to show the list, because it draws placeholders for rows that are
  // not loaded. The texts below are left for when there is nobody to list.
  if (people.rows.length > 0 || people.total > 0) return children
  const nobody = isSearching ? 'No people match this search.' : 'Your network has no people to add yet.'
  return (
    <p role="status" className="type-secondary py-10 text-center text-ink-3">
      {people.isLoading ? 'Loading your network' : nobody}
    </p>
  )
}
