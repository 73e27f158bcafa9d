import type { ComponentProps } from 'react'
import { cn } from '../styles/class-names.ts'
import { Button } from './button.tsx'

interface ActionPillProps extends ComponentProps<'button'> {
  /** Makes the pill a toggle. Left out, it is a plain action. */
  selected?: boolean | undefined
}

export function ActionPill({ selected, ...attributes }: ActionPillProps) {
  if (selected === undefined) return <Button variant="neutral" {...attributes} />
  return <Button variant={selected ? 'selected' : 'unselected'} aria-pressed={selected} {...attributes} />
}

/** One line of pills that scrolls sideways. The padding keeps focus rings from being clipped. */
export const ActionPillRow = ({ className, ...attributes }: ComponentProps<'div'>) => (
  <div
    className={cn('-m-1 flex min-w-0 items-center gap-1.5 overflow-x-auto p-1 [scrollbar-width:none]', className)}
    {...attributes}
  />
)
