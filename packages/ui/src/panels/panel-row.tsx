import type { ReactNode } from 'react'
import { Label } from '../forms/label.tsx'
import { cn } from '../styles/class-names.ts'
import { PanelRowControls } from './panel-row-controls.tsx'

interface PanelRowProps {
  label?: ReactNode
  /** The id of the control that the label names. */
  htmlFor?: string | undefined
  description?: ReactNode
  /** How the label stands beside higher controls. Default: "center". */
  align?: 'center' | 'start'
  /** The controls. */
  children?: ReactNode
  className?: string | undefined
}

export function PanelRow({ label, htmlFor, description, align = 'center', children, className }: PanelRowProps) {
  const controls = <PanelRowControls>{children}</PanelRowControls>
  if (label === undefined) return <div className={cn('px-5 py-4', className)}>{controls}</div>
  return (
    <div
      className={cn(
        'grid gap-x-6 gap-y-2 px-5 py-4 sm:grid-cols-3',
        align === 'start' ? 'sm:items-start' : 'sm:items-center',
        className,
      )}
    >
      <div className="flex flex-col gap-0.5">
        <Label htmlFor={htmlFor} className="text-ink-1">
          {label}
        </Label>
        {description !== undefined && <p className="text-xs leading-relaxed text-ink-3">{description}</p>}
      </div>
      <div className="*:align-top sm:col-span-2">{controls}</div>
    </div>
  )
}
