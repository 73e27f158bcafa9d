import { Button } from '@zenqo/ui/buttons/button.tsx'
import { onSingleClick } from '@zenqo/ui/buttons/single-click.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useLiveNowMs } from '@zenqo/ui/time/live-now.ts'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { formatFireLabel } from './fire-label.ts'

const ClockGlyph = SEMANTIC_ICONS['status.time']
const COPY = { fires: 'Snoozed — fires ', unsnooze: 'Unsnooze', reschedule: 'Reschedule' }

export interface SnoozeMetaStripProps {
  firesAt: Date
  /** What the user wrote to it. */
  contextText: string | null
  onUnsnooze: () => void
  onReschedule: () => void
  className?: string
}

/** Says above something that it comes back later. */
export function SnoozeMetaStrip({ firesAt, contextText, onUnsnooze, onReschedule, className }: SnoozeMetaStripProps) {
  const now = new Date(useLiveNowMs())
  const { timezone } = useTimezone()
  return (
    <div
      role="status"
      className={cn('flex items-center gap-2 rounded-md bg-warning-tint px-3 py-2 text-sm text-ink-2', className)}
    >
      <ClockGlyph size={16} className="shrink-0 text-warning" />
      <div className="min-w-0 flex-1">
        <p>
          {COPY.fires}
          <span className="font-medium text-ink-1">{formatFireLabel(firesAt, now, timezone)}</span>
        </p>
        {contextText?.trim() && <p className="truncate text-ink-3 italic">“{contextText.trim()}”</p>}
      </div>
      <Button variant="tertiary" size="sm" onClick={onSingleClick(onUnsnooze)}>
        {COPY.unsnooze}
      </Button>
      <Button variant="tertiary" size="sm" onClick={onSingleClick(onReschedule)}>
        {COPY.reschedule}
      </Button>
    </div>
  )
}
