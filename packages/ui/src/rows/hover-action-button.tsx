import type { ComponentProps } from 'react'
import { IconButton, type IconButtonProps } from '../buttons/icon-button.tsx'
import { onSingleClick } from '../buttons/single-click.ts'
import { cn } from '../styles/class-names.ts'

/** An action of a row, unseen until the row is pointed at or holds the focus. */
export const HoverActionButton = ({ size = 'sm', className, onClick, ...attributes }: IconButtonProps) => (
  <IconButton
    data-row-action=""
    size={size}
    className={cn(
      'opacity-0 transition-[color,background-color,opacity] row-engaged:opacity-100 touch:opacity-100',
      className,
    )}
    onClick={onSingleClick(event => {
      event.stopPropagation()
      onClick?.(event)
    })}
    {...attributes}
  />
)

/** Hover actions outside a row: they show while the pointer is over the group. */
export const HoverActionGroup = ({ className, ...attributes }: ComponentProps<'div'>) => (
  <div
    data-hover-action-group=""
    className={cn('group/row inline-flex items-center gap-0.5', className)}
    {...attributes}
  />
)
