import type { ReactNode } from 'react'

/** Something that few people need, behind its summary. */
export const Disclosure = ({ summary, children }: { summary: string; children: ReactNode }) => (
  <details className="type-secondary text-ink-3">
    <summary className="cursor-pointer">{summary}</summary>
    <div className="pt-2">{children}</div>
  </details>
)
