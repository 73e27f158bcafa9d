import { createContext, type ReactNode, use, useMemo, useRef, useState } from 'react'
import { toast } from 'sonner'
import { useLatest } from '../../navigation/use-latest.ts'
import { type MailAction, runMailActions } from '../actions/run-mail-actions.ts'
import { SelectionBar } from './selection-bar.tsx'
import { type BarAction, barActions, NO_SELECTION, planBarAction, toggleRow } from './selection.ts'

const UNAVAILABLE = 'Some selected messages are no longer available. Clear the selection and try again.'

interface RowSelection {
  selected: ReadonlySet<string>
  toggle(id: string, range?: boolean): void
  untick(id: string): void
}

const SelectionContext = createContext<RowSelection | null>(null)

/** Null outside a list, where rows can't be ticked. */
export const useMailSelection = () => use(SelectionContext)

export const WithoutSelection = ({ children }: { children: ReactNode }) => (
  <SelectionContext value={null}>{children}</SelectionContext>
)

export interface MailSelectionProps {
  /** The loaded rows, in display order. */
  ids: readonly string[]
  /** Empty for a row that isn't loaded. */
  resolveActions: (id: string) => readonly MailAction[]
  isArchive: boolean
  children: ReactNode
}

/** Holds the ticked rows of one list, and shows the bar that acts on them. */
export function MailSelection({ ids, resolveActions, isArchive, children }: MailSelectionProps) {
  const [{ selected }, setSelection] = useState(NO_SELECTION)
  const isBusy = useRef(false)
  const latestIds = useLatest(ids)
  // All rows render again when this changes.
  const context = useMemo(
    (): RowSelection => ({
      selected,
      toggle: (id, range = false) => setSelection(last => toggleRow(last, latestIds.current, id, range)),
      untick: id => setSelection(last => (last.selected.has(id) ? toggleRow(last, [], id, false) : last)),
    }),
    [selected, latestIds],
  )
  const clear = () => setSelection(NO_SELECTION)

  async function run(barAction: BarAction) {
    if (isBusy.current) return
    const actions = planBarAction(barAction, selected, resolveActions)
    if (!actions) return void toast.error(UNAVAILABLE)
    isBusy.current = true
    if (await runMailActions(actions).finally(() => (isBusy.current = false))) clear()
  }

  return (
    <SelectionContext value={context}>
      {selected.size > 0 && (
        <SelectionBar count={selected.size} actions={barActions(isArchive)} onRun={run} onClear={clear} />
      )}
      {children}
    </SelectionContext>
  )
}
