import { memo } from 'react'
import { SEMANTIC_ICONS } from '../icons/semantic-icons.ts'
import { cn } from '../styles/class-names.ts'
import { formatLastContactLine, getRecencyColor, getRecencyLabel, getRecencyLevel } from './recency.ts'

const Signal = SEMANTIC_ICONS['status.signal']

interface RecencyCellProps {
  lastTouchAt: string | Date | null | undefined
  /** Shows nothing where there is no history. */
  hideUnknown?: boolean
  className?: string
}

/** How fresh a relationship is, at a glance. */
export const RecencyCell = memo(function RecencyCell({ lastTouchAt, hideUnknown, className }: RecencyCellProps) {
  const level = getRecencyLevel(lastTouchAt)
  if (level === 'unknown' && hideUnknown) return null
  const title = formatLastContactLine(lastTouchAt) ?? getRecencyLabel(level)
  return (
    <span role="img" aria-label={title} title={title} className={cn('inline-flex', getRecencyColor(level), className)}>
      <Signal size={14} />
    </span>
  )
})
