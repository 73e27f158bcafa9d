import type { ReactNode } from 'react'
import { cn } from '../styles/class-names.ts'

export interface PanelProps {
  title?: ReactNode
  description?: ReactNode
  /** The rows. */
  children?: ReactNode
  className?: string | undefined
}

/** A card whose rows are divided by hairlines. */
export function Panel({ title, description, children, className }: PanelProps) {
  const hasHeader = title !== undefined || description !== undefined
  const body = (
    <div className={cn('divide-y divide-hairline rounded-lg bg-surface-1', !hasHeader && className)}>{children}</div>
  )
  if (!hasHeader) return body
  return (
    <section className={cn('flex flex-col gap-2', className)}>
      <div className="flex flex-col gap-0.5 px-1">
        {title !== undefined && <h3 className="text-sm font-medium text-ink-1">{title}</h3>}
        {description !== undefined && <p className="text-xs leading-relaxed text-ink-3">{description}</p>}
      </div>
      {body}
    </section>
  )
}
