import { Pill } from '@zenqo/ui/buttons/pill.tsx'
import { useLiveNowMs } from '@zenqo/ui/time/live-now.ts'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { formatInTz, isSameDayInTz } from '@zenqo/ui/time/zones.ts'
import type { CalendarView, PanelProps } from '../rail/views.ts'
import { eventTitle, HourGrid } from './day/hour-grid.tsx'
import { type CalendarDayEvent, useCalendarPanelData } from './day/use-calendar-panel-data.ts'

function countLabel(count: number): string {
  if (count === 0) return 'No events'
  return count === 1 ? '1 event' : `${count} events`
}

/** One day of the user's calendar. */
export function CalendarPanelContainer({ view: { date } }: PanelProps<CalendarView>) {
  const { events } = useCalendarPanelData(date)
  const { timezone } = useTimezone()
  const now = new Date(useLiveNowMs())
  const isToday = isSameDayInTz(date, now, timezone)
  return (
    <div className="h-full overflow-y-auto">
      <header className="sticky top-0 z-1 flex items-baseline gap-2 border-b border-hairline bg-canvas px-5 pt-[var(--rail-top-inset,16px)] pb-4">
        <h2 className="type-title-3">{formatInTz(date, timezone, 'EEEE')}</h2>
        <span className="type-secondary text-ink-3">{formatInTz(date, timezone, 'MMM d')}</span>
        {isToday && <Pill>Today</Pill>}
        <span className="type-meta ml-auto text-ink-4">{countLabel(events.length)}</span>
      </header>
      <AllDayStrip events={events.filter(event => event.isAllDay)} />
      <HourGrid events={events.filter(event => !event.isAllDay)} now={isToday ? now : null} timeZone={timezone} />
    </div>
  )
}

const AllDayStrip = ({ events }: { events: readonly CalendarDayEvent[] }) =>
  events.length > 0 && (
    <ul className="flex flex-col gap-1.5 border-b border-hairline px-5 py-3">
      {events.map(event => (
        <li key={event.id} className="flex items-baseline justify-between gap-3">
          <span className="type-row-dense truncate">{eventTitle(event)}</span>
          <span className="type-meta shrink-0 text-ink-4">All day</span>
        </li>
      ))}
    </ul>
  )
