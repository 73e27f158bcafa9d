import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import type { Glyph } from '@zenqo/ui/icons/glyph.ts'
import type { ReactNode } from 'react'
import { Link } from '../../navigation/link.tsx'
import { type SectionTab, SectionTabs } from '../../pieces/section-tabs.tsx'

// What the pages of a person and of a company share.

export const EXTERNAL = { target: '_blank', rel: 'noopener noreferrer' } as const
export const CHIP = 'type-caption inline-flex h-7 shrink-0 items-center gap-1 rounded-pill px-3 text-ink-2'

/** Fills the rest of the heading's line. */
export const HeadingRule = () => <span aria-hidden="true" className="h-px flex-1 bg-hairline" />

export const ProfileSection = ({ title, children }: { title: string; children: ReactNode }) => (
  <section aria-label={title} className="flex min-w-0 flex-col gap-3">
    <h2 className="type-label flex items-center gap-3 text-ink-2">
      {title}
      <HeadingRule />
    </h2>
    {children}
  </section>
)

export interface EntityTabsProps<Id extends string> {
  label: string
  tabs: readonly (SectionTab & { id: Id })[]
  activeId: Id
  onChange: (id: Id) => void
  /** The active tab's panel. */
  children: ReactNode
}

export const EntityTabs = <Id extends string>({ label, tabs, activeId, onChange, children }: EntityTabsProps<Id>) => (
  <div>
    <div className="h-11 border-b border-hairline">
      <SectionTabs ariaLabel={label} tabs={tabs} activeId={activeId} onChange={id => onChange(id as Id)} />
    </div>
    <div role="tabpanel" id={`tabpanel-${activeId}`} aria-labelledby={`tab-${activeId}`}>
      {children}
    </div>
  </div>
)

export const IconLink = ({ href, label, icon: Icon }: { href: string; label: string; icon: Glyph }) => (
  <IconButton asChild tooltip={label}>
    <Link href={href} {...EXTERNAL}>
      <Icon aria-hidden="true" />
    </Link>
  </IconButton>
)

export interface StatusLineProps {
  children: ReactNode
  onRetry?: (() => unknown) | undefined
  retryLabel?: string
}

export const StatusLine = ({ children, onRetry, retryLabel = 'Retry' }: StatusLineProps) => (
  <p role="status" className="type-secondary flex min-h-7 flex-wrap items-center gap-2 text-ink-3">
    {children}
    {onRetry && (
      <Button variant="tertiary" size="sm" onClick={() => onRetry()}>
        {retryLabel}
      </Button>
    )}
  </p>
)
