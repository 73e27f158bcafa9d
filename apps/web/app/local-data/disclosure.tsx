import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { ReactNode } from 'react'

/** Something that few people need, behind its summary. */
export const Disclosure = ({ summary, children }: { summary: string; children: ReactNode }) => (
  <details className="type-secondary text-ink-3">
    <summary className={cn('cursor-pointer rounded-sm', focusRing)}>{summary}</summary>
    <div className="pt-2">{children}</div>
  </details>
)
