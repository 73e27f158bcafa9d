/*
 * Gives the map's floating controls a shared look: a frosted pill container, its divider and the
 * glass classes for other surfaces.
 */
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ComponentProps } from 'react'

/** Frosted, so that it stays readable over any part of the map. */
export const GLASS =
  'bg-(--material-glass) shadow-[0_0_0_1px_var(--material-glass-border),0_6px_18px_rgba(0,0,0,0.18)] backdrop-blur-(--material-glass-blur)'

/**
 * Takes `className` out of the spread, so a caller's classes join the base ones.
 */
export const MapBar = ({ className, ...attributes }: ComponentProps<'div'>) => (
  <div
    className={cn('pointer-events-auto flex max-w-full items-center gap-1 rounded-pill p-1', GLASS, className)}
    {...attributes}
  />
)

export const BarDivider = () => <span aria-hidden="true" className="mx-0.5 h-4 w-px shrink-0 bg-hairline-strong" />
