import type { ReactNode } from 'react'
import { TopBar } from './top-bar.tsx'

export interface PageProps {
  title: string
  /** Stand in the head, before and after the title. */
  leading?: ReactNode
  trailing?: ReactNode
  children: ReactNode
}

/** A page under its title. */
export const Page = ({ title, leading, trailing, children }: PageProps) => (
  <section aria-label={title} className="flex h-full flex-col">
    <TopBar leading={leading !== undefined}>
      {leading}
      <h1 className="type-title-3 min-w-0 flex-1 truncate text-ink-1">{title}</h1>
      {trailing}
    </TopBar>
    <div className="min-h-0 flex-1">{children}</div>
  </section>
)
