import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Section } from '@zenqo/ui/panels/section.tsx'
import { useLiveNowMs } from '@zenqo/ui/time/live-now.ts'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { openExternal } from '../../window/website.ts'
import { PanelColumn } from '../rail/panel-column.tsx'
import { ContextPanelLoading, ContextPanelUnavailable } from '../rail/panel-states.tsx'
import type { EventDetailsView, PanelProps } from '../rail/views.ts'
import { PendingSnoozeStrip } from '../reminders/pending-snooze-strip.tsx'
import { allDayTime } from './all-day.ts'
import { agendaItems, formatCountdown, formatTimeRange } from './meeting/meeting-rules.ts'
import { type CalendarEventDetail, useEventDetailsData } from './meeting/use-event-details-data.ts'
import { WhoSection } from './meeting/who-section.tsx'

const MAX_AGENDA_ITEMS = 12
const CalendarGlyph = SEMANTIC_ICONS['status.calendar']
const LocationGlyph = SEMANTIC_ICONS['status.location']
const VideoGlyph = SEMANTIC_ICONS['status.video']

export function EventDetailsContainer({ view }: PanelProps<EventDetailsView>) {
  const { event, attendees, loading, error, retry } = useEventDetailsData(view.eventId)
  if (!event && error) return <ContextPanelUnavailable title="Meeting could not load." onRetry={retry} />
  if (!event && loading) return <ContextPanelLoading label="Loading meeting" />
  if (!event) return <ContextPanelUnavailable title="Meeting not found" />
  return (
    <PanelColumn>
      <PendingSnoozeStrip
        target={{ entityType: 'calendar_event', entityId: event.id, sourceTitle: event.title, sourcePreview: null }}
      />
      <EventDetailsHeader event={event} />
      <WhoSection attendees={attendees} />
      <AgendaSection items={agendaItems(event.description)} />
    </PanelColumn>
  )
}

function EventDetailsHeader({ event }: { event: CalendarEventDetail }) {
  const { timezone } = useTimezone()
  const { conferenceUrl, startTime, endTime, isAllDay, isCancelled } = event
  const countdown = formatCountdown(isAllDay ? allDayTime(startTime, timezone) : startTime, useLiveNowMs())
  const note = isCancelled ? 'Cancelled' : countdown
  return (
    <header className="flex flex-col items-start gap-2">
      <h2 title={event.title ?? undefined} className="type-title-3 line-clamp-4 max-w-full wrap-break-word">
        {event.title || 'Untitled meeting'}
      </h2>
      <p className="type-secondary flex gap-2 text-ink-2">
        <CalendarGlyph size={14} className="h-lh shrink-0 text-ink-3" />
        <span>
          {formatTimeRange(startTime, endTime, isAllDay, timezone)}{' '}
          {note && <span className="whitespace-nowrap text-ink-3">· {note}</span>}
        </span>
      </p>
      {event.location && (
        <p className="type-secondary flex gap-2 wrap-anywhere text-ink-2">
          <LocationGlyph size={14} className="h-lh shrink-0 text-ink-3" />
          <span title={event.location} className="line-clamp-4">
            {event.location}
          </span>
        </p>
      )}
      {conferenceUrl && !isCancelled && (
        <Button size="sm" className="mt-2" onClick={() => openExternal(conferenceUrl)}>
          <VideoGlyph />
          Join {event.conferenceType || 'call'}
        </Button>
      )}
    </header>
  )
}

const AgendaSection = ({ items }: { items: readonly string[] }) =>
  items.length > 0 && (
    <Section title="Agenda" count={items.length}>
      <ul className="type-secondary flex list-disc flex-col gap-1.5 pl-4 wrap-break-word text-ink-2 marker:text-ink-5">
        {items.slice(0, MAX_AGENDA_ITEMS).map((item, index) => (
          <li key={index}>{item}</li>
        ))}
      </ul>
    </Section>
  )
