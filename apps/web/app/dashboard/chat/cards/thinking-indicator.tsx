import { WorkingOrb } from '@zenqo/ui/orb/working-orb.tsx'
import { useState } from 'react'
import { DEFAULT_ACTIVITY_LABEL } from '../transcript/work-steps.ts'

interface ThinkingIndicatorProps {
  current?: string | undefined
  /** Forces the panel's text size. Otherwise it follows the text around it. */
  compact?: boolean | undefined
  /** The work is over: no orb, and nothing moves. */
  settled?: boolean | undefined
}

function riseOf(changes: number) {
  if (changes === 0) return undefined
  return changes % 2 === 1 ? 'odd' : 'even'
}

export function ThinkingIndicator({ current, compact, settled }: ThinkingIndicatorProps) {
  const label = current?.trim() || DEFAULT_ACTIVITY_LABEL
  const [seen, setSeen] = useState({ label, changes: 0 })
  if (seen.label !== label) setSeen({ label, changes: seen.changes + 1 })
  return (
    <div
      role="status"
      aria-label={label}
      {...(compact && { 'data-presentation': 'panel' })}
      className={`flex min-h-8 items-center gap-2 ${compact ? 'thread-text' : ''}`}
    >
      {!settled && <WorkingOrb state="connecting" size={32} />}
      <span data-rise={riseOf(seen.changes)} className="activity-label min-w-0 truncate">
        <span className={settled ? 'text-ink-3' : 'text-sweep'}>{label}</span>
      </span>
    </div>
  )
}
