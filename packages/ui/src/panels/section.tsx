import type { ReactNode } from 'react'
import { cn } from '../styles/class-names.ts'

interface SectionProps {
  title: string
  /** Shown when there is something to count. */
  count?: number | undefined
  headerExtra?: ReactNode
  children?: ReactNode
  className?: string | undefined
}

/** A titled block of a rail. */
export const Section = ({ title, count = 0, headerExtra, children, className }: SectionProps) => (
  <section aria-label={title} className={cn('flex flex-col gap-3', className)}>
    <header className="flex items-center justify-between gap-2">
      <h3 className="type-eyebrow text-ink-3 uppercase">{title}</h3>
      <div className="flex items-center gap-2">
        {count > 0 && <span className="type-eyebrow rounded-pill bg-surface-2 px-1.5 py-1 text-ink-3">{count}</span>}
        {headerExtra}
      </div>
    </header>
    {children}
  </section>
)
