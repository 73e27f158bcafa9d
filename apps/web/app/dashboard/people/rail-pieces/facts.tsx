import { Section } from '@zenqo/ui/panels/section.tsx'
import { formatLastTouchAge } from '@zenqo/ui/time/ages.ts'
import { RecencyCell } from '@zenqo/ui/time/recency-cell.tsx'
import type { ReactNode } from 'react'

export const Fact = ({ label, children }: { label: string; children: ReactNode }) => (
  <dl className="type-secondary flex items-center justify-between gap-3">
    <dt className="text-ink-3">{label}</dt>
    <dd className="flex items-center gap-1.5 text-ink-1">{children}</dd>
  </dl>
)

/** Hidden without a last touch. */
export function RelationshipSection({ lastTouchAt }: { lastTouchAt: string | null | undefined }) {
  const age = formatLastTouchAge(lastTouchAt)
  if (!age) return null
  return (
    <Section title="Relationship">
      <Fact label="Last touch">
        <RecencyCell lastTouchAt={lastTouchAt} />
        {age}
      </Fact>
    </Section>
  )
}
