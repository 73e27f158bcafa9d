import type { ReactNode } from 'react'
import { cn } from '../styles/class-names.ts'
import { selectedPillClass, selectedPillRowClass, type PillSize } from './selected-pill.ts'

/** One of the things that a person can choose. */
export interface ChoiceOption<Id extends string = string> {
  readonly id: Id
  readonly label: ReactNode
}

interface SelectedPillRowProps<Id extends string> {
  options: readonly ChoiceOption<Id>[]
  /** The id of the pressed pill. */
  value: string
  onChange: (id: Id) => void
  ariaLabel: string
  /** Default: "default". */
  size?: PillSize | undefined
  className?: string | undefined
}

/** A toolbar of toggles, such as the filters over a list. */
export const SelectedPillRow = <Id extends string>({
  options,
  value,
  onChange,
  ariaLabel,
  size = 'default',
  className,
}: SelectedPillRowProps<Id>) => (
  <div role="toolbar" aria-label={ariaLabel} className={cn(selectedPillRowClass(size), className)}>
    {options.map(({ id, label }) => (
      <button
        key={id}
        type="button"
        aria-pressed={id === value}
        className={selectedPillClass(id === value, size)}
        onClick={() => onChange(id)}
      >
        {label}
      </button>
    ))}
  </div>
)
