import type { ComponentProps, ReactNode } from 'react'
import { useIsSettled } from '../lists/list-motion.ts'
import { cn } from '../styles/class-names.ts'

interface RowActionSlotProps extends ComponentProps<'div'> {
  /** Shown while the row is at rest. */
  resting?: ReactNode
}

/**
 * The end of a row: its resting content gives way to its actions while the person is at the row. Rows that a long
 * list renders while it moves get their actions when it stands still.
 */
export function RowActionSlot({ resting, className, children, ...attributes }: RowActionSlotProps) {
  const isSettled = useIsSettled()
  return (
    <div
      data-row-action-slot=""
      className={cn('grid min-w-22 shrink-0 items-center justify-items-end *:col-start-1 *:row-start-1', className)}
      {...attributes}
    >
      <div
        data-row-resting=""
        className={cn(children !== undefined && 'transition-opacity row-engaged:opacity-0 touch:opacity-0')}
      >
        {resting}
      </div>
      {children !== undefined && (
        <div
          data-row-actions=""
          className="pointer-events-none relative flex items-center opacity-0 transition-opacity row-engaged:pointer-events-auto row-engaged:opacity-100 touch:pointer-events-auto touch:opacity-100"
        >
          {isSettled && children}
        </div>
      )}
    </div>
  )
}
