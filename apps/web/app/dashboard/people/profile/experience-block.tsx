import type { ExperienceRole } from '@zenqo/contracts/profile-about.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { useState } from 'react'
import { HeadingRule } from '../entity/entity-pieces.tsx'
import { profileExperienceDates } from './about-rules.ts'

const ChevronGlyph = SEMANTIC_ICONS['navigation.expand']

/** The current role, which expands to all roles. */
export function ExperienceBlock({ roles }: { roles: readonly ExperienceRole[] }) {
  const [isExpanded, setExpanded] = useState(false)
  const current = roles.find(({ isCurrent }) => isCurrent) ?? roles[0]
  if (!current) return null
  return (
    <section className="flex flex-col gap-3">
      <h2>
        <button
          type="button"
          aria-label="Experience"
          aria-expanded={isExpanded}
          className={cn('type-label flex w-full items-center gap-3 rounded-xs text-ink-2 hover:text-ink-1', focusRing)}
          onClick={() => setExpanded(!isExpanded)}
        >
          Experience
          <HeadingRule />
          <span className="type-meta flex items-center gap-1 text-ink-3">
            {roles.length} {roles.length === 1 ? 'role' : 'roles'}
            <ChevronGlyph
              aria-hidden="true"
              size={14}
              className={cn('transition-transform', isExpanded && 'rotate-180')}
            />
          </span>
        </button>
      </h2>
      {(isExpanded ? roles : [current]).map((role, index) => (
        <DatedEntry key={index} title={role.title} line={role.companyName} dates={profileExperienceDates(role)}>
          {isExpanded ? role.description : null}
        </DatedEntry>
      ))}
    </section>
  )
}

type Text = string | null | undefined

/** A role or a school. */
export const DatedEntry = (entry: { title: Text; line: Text; dates: string; children?: Text }) => (
  <div className="select-text">
    <div className="flex items-baseline justify-between gap-4">
      <div className="min-w-0">
        {entry.title && <p className="type-row-dense text-ink-1">{entry.title}</p>}
        {entry.line && <p className="type-secondary text-ink-3">{entry.line}</p>}
      </div>
      {entry.dates && <p className="type-meta shrink-0 text-ink-4">{entry.dates}</p>}
    </div>
    {entry.children && (
      <p className="type-secondary mt-1 max-w-[70ch] whitespace-pre-line text-ink-2">{entry.children}</p>
    )}
  </div>
)
