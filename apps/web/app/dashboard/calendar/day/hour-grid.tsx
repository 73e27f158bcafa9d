import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { getRecencyLevel, type RecencyLevel } from '@zenqo/ui/time/recency.ts'
import { useContextPanelDispatch } from '../../rail/context-panel.tsx'
import { formatClockRange } from '../meeting/meeting-rules.ts'
import { chipBox, computeWindow, formatHour, HOUR_PX, type HourWindow, offsetOf } from './day-grid.ts'
import type { CalendarDayEvent } from './use-calendar-panel-data.ts'

const COMPACT_BELOW_PX = 48
const PeopleGlyph = SEMANTIC_ICONS['status.people']
const VideoGlyph = SEMANTIC_ICONS['status.video']

// The tints are translucent, so they lie as images on a solid ground: a later chip must cover an earlier one.
const NEUTRAL = 'border-hairline bg-surface-1 text-ink-2'
const TONE_BY_LEVEL: Record<RecencyLevel, string> = {
  recent: 'border-success/25 bg-canvas bg-linear-to-b from-success-tint to-success-tint text-ink-1',
  drifting: 'border-warning/25 bg-canvas bg-linear-to-b from-warning-tint to-warning-tint text-ink-1',
  silent: NEUTRAL,
  unknown: NEUTRAL,
}

export const eventTitle = ({ title }: CalendarDayEvent): string => title?.trim() || 'Untitled event'

export interface HourGridProps {
  events: readonly CalendarDayEvent[]
  /** Null on another day than today. */
  now: Date | null
  timeZone: string
}

export function HourGrid({ events, now, timeZone }: HourGridProps) {
  const window = computeWindow(events, timeZone)
  const hours = Array.from({ length: window.end - window.start }, (_, row) => window.start + row)
  return (
    <div className="relative my-4 mr-3">
      {hours.map(hour => (
        <div key={hour} className="flex" style={{ height: HOUR_PX }}>
          <span className="type-meta w-16 -translate-y-2 pr-2.5 text-right text-ink-4">{formatHour(hour)}</span>
          <span className="flex-1 border-t border-hairline" />
        </div>
      ))}
      <div className="absolute inset-y-0 right-0 left-16">
        {events.map(event => (
          <EventChip key={event.id} event={event} timeZone={timeZone} {...chipBox(event, window, timeZone)} />
        ))}
        {now && <CurrentTimeLine window={window} top={offsetOf(now, window, timeZone)} />}
      </div>
    </div>
  )
}

function EventChip(props: { event: CalendarDayEvent; top: number; height: number; timeZone: string }) {
  const { event, top, height, timeZone } = props
  const { drillDown } = useContextPanelDispatch()
  const range = formatClockRange(event.startTime, event.endTime, timeZone)
  const isCompact = height < COMPACT_BELOW_PX
  return (
    <button
      type="button"
      title={`${eventTitle(event)} · ${range}`}
      style={{ top, height }}
      className={cn(
        'absolute inset-x-1 flex min-h-[22px] cursor-pointer flex-col overflow-hidden rounded-md border px-2 text-left',
        isCompact ? 'justify-center' : 'gap-0.5 py-1.5',
        TONE_BY_LEVEL[getRecencyLevel(event.lastTouchAt)],
        focusRing,
      )}
      onClick={() => drillDown({ type: 'event-details', eventId: event.id, source: 'calendar' })}
    >
      <span className={cn('w-full truncate', isCompact ? 'type-caption font-medium' : 'type-row-dense')}>
        {eventTitle(event)}
      </span>
      {!isCompact && (
        <span className="type-meta flex items-center gap-2 text-ink-3">
          {range}
          {event.attendeeCount > 0 && (
            <span className="flex items-center gap-1">
              <PeopleGlyph size={12} />
              {event.attendeeCount}
            </span>
          )}
          {event.conferenceUrl && <VideoGlyph size={12} />}
        </span>
      )}
    </button>
  )
}

function CurrentTimeLine({ window, top }: { window: HourWindow; top: number }) {
  if (top < 0 || top > (window.end - window.start) * HOUR_PX) return null
  return (
    <div className="pointer-events-none absolute inset-x-0 h-px bg-brand" style={{ top }}>
      <span className="absolute -top-[3px] -left-1 size-[7px] rounded-pill bg-brand" />
    </div>
  )
}
