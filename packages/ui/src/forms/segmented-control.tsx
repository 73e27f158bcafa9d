/*
 * Renders a radio group whose value the parent owns, as joined segments or as separate pills.
 * Clicks and keys only report an id through `onChange`; the look changes when the parent passes
 * the new value. One button at a time is a tab stop, and keys move the focus from there. For
 * pills, a measured capsule slides behind the chosen one.
 */
import { useRef, type KeyboardEvent } from 'react'
import { useInPanelRow } from '../panels/panel-row-controls.tsx'
import { cn } from '../styles/class-names.ts'
import { focusRing } from '../styles/focus-ring.ts'
import type { ChoiceOption } from './selected-pill-row.tsx'
import { selectedPillClass, selectedPillRowClass, type PillSize } from './selected-pill.ts'
import { useSelectionCapsule } from './selection-capsule.ts'

export interface SegmentedControlProps<Id extends string> {
  options: readonly ChoiceOption<Id>[]
  /** The id of the chosen option. */
  value: string
  onChange: (id: Id) => void
  ariaLabel: string
  /** Default: "segmented". */
  variant?: 'segmented' | 'pills' | undefined
  /** The size of the pills. Default: "compact" in a panel's row, else "default". */
  size?: PillSize | undefined
  className?: string | undefined
}

/** A choice of one among a few. */
export function SegmentedControl<Id extends string>({
  options,
  value,
  onChange,
  ariaLabel,
  variant = 'segmented',
  size,
  className,
}: SegmentedControlProps<Id>) {
  const inPanelRow = useInPanelRow()
  const pillSize = size ?? (inPanelRow ? 'compact' : 'default')
  const group = useRef<HTMLDivElement>(null)
  const buttons = useRef<(HTMLButtonElement | null)[]>([])
  // An unknown value gives -1, raised to 0 so that the group can still be reached with Tab. No
  // radio is checked then, since that compares ids.
  const selected = Math.max(
    0,
    options.findIndex(option => option.id === value),
  )
  const isPills = variant === 'pills'
  // The callback runs after the buttons' refs are set, so it finds the current one. Segments
  // return null and thus get no capsule.
  const capsule = useSelectionCapsule(group, () => (isPills ? buttons.current[selected] : null))

  // Steps from the button that has the focus, not from the value. Unlike a click, a key also
  // reports an option that is chosen already.
  const handleKey = (event: KeyboardEvent, index: number) => {
    const target = targetOf(event.key, index, options.length)
    const option = target === null ? undefined : options[target]
    // Compared with null because 0 is a valid target. Other keys, such as Tab, keep their default
    // action.
    if (target === null || !option) return
    // Otherwise arrows, Home and End would scroll the page too.
    event.preventDefault()
    onChange(option.id)
    buttons.current[target]?.focus()
  }

  // The group is positioned so that the pills' offsets count from its edge, and the pills are
  // positioned so that they paint over the capsule. Until the capsule is measured, the chosen pill
  // fills itself.
  return (
    <div
      ref={group}
      role="radiogroup"
      aria-label={ariaLabel}
      className={cn(
        isPills ? `relative flex-wrap ${selectedPillRowClass(pillSize)}` : 'inline-flex rounded-md bg-surface-2 p-0.5',
        className,
      )}
    >
      {capsule && (
        <span
          aria-hidden="true"
          data-pill-capsule=""
          className="pointer-events-none absolute rounded-[18px] bg-tab-pill transition-[left,top,width,height] duration-200"
          style={capsule}
        />
      )}
      {options.map(({ id, label }, index) => (
        <button
          key={id}
          ref={button => {
            // React passes null when a button goes away, so readers must expect an empty slot.
            buttons.current[index] = button
          }}
          type="button"
          role="radio"
          aria-checked={id === value}
          tabIndex={index === selected ? 0 : -1}
          className={
            isPills ? cn('relative', selectedPillClass(id === value, pillSize, !capsule)) : segmentClass(id === value)
          }
          onClick={() => id !== value && onChange(id)}
          onKeyDown={event => handleKey(event, index)}
        >
          {label}
        </button>
      ))}
    </div>
  )
}

const segmentClass = (selected: boolean) =>
  cn(
    'inline-flex items-center justify-center rounded-sm px-3 py-1 text-sm whitespace-nowrap transition-colors',
    selected ? 'bg-surface-0 text-ink-1 shadow-xs' : 'text-ink-3 hover:text-ink-1',
    focusRing,
  )

/** The option that a key leads to from another one; none for other keys. */
function targetOf(key: string, index: number, count: number): number | null {
  if (key === 'ArrowRight' || key === 'ArrowDown') return (index + 1) % count
  // Adding the count first avoids a negative remainder: from 0 of 3, (0 + 3 - 1) % 3 is 2, the
  // last option.
  if (key === 'ArrowLeft' || key === 'ArrowUp') return (index + count - 1) % count
  if (key === 'Home') return 0
  return key === 'End' ? count - 1 : null
}
