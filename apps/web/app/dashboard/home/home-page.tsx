import type { ListQuery } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { str, ts } from '@zenqo/local-db/display/read-fields.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { Time } from '@zenqo/ui/time/time.tsx'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { LiveList } from '../lists/live-list.tsx'
import { useStableTimestamp } from '../lists/stable-timestamp.ts'
import { GlyphTile } from '../pieces/glyph-tile.tsx'
import { RecordRow } from '../pieces/record-row.tsx'
import { useSelfIdentity } from '../account/self-identity.tsx'
import { greetingAt } from './greeting.ts'
import { PlainConversation } from './plain-conversation.tsx'
import { useHomeConversation } from './use-home-conversation.ts'

const meetingsAfter = (now: string): ListQuery<Row> => ({
  from: ({ userId, workspaceId }) => sql`
  FROM calendar_events
  WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND end_time > ${now}::timestamptz AND status <> 'cancelled'`,
  rows: (from, page) => sql`SELECT id, title, location, start_time ${from} ORDER BY start_time, id ${page}`,
})

/** In the middle, however wide the window is, and scrolled from anywhere. */
const COLUMN = 'px-[max(0px,calc((100%-720px)/2))]'
const COPY = { list: 'Coming up', untitled: 'Untitled meeting', online: 'Online' }
const EMPTY = {
  icon: SEMANTIC_ICONS['status.calendar'],
  title: 'Nothing is coming up',
  body: 'Meetings of your calendars appear here.',
}

interface Meeting {
  id: string
  title: string
  place: string
  startsAt: string | null
}

const readMeeting = (row: Row): Meeting => ({
  id: String(row['id']),
  title: str(row, 'title') ?? COPY.untitled,
  place: str(row, 'location') ?? COPY.online,
  startsAt: ts(row, 'start_time'),
})

const renderMeeting = ({ title, place, startsAt }: Meeting) => (
  <RecordRow
    leading={<GlyphTile icon={EMPTY.icon} />}
    name={title}
    line={place}
    trailing={<Time iso={startsAt} mode="message" />}
  />
)

/** Greets the user, and shows what the day holds. */
export default function HomePage() {
  const nowMs = useStableTimestamp()
  const showsConversation = useHomeConversation()
  if (showsConversation) return <PlainConversation className={COLUMN} />
  return (
    <section aria-label="Home" className="h-full">
      <LiveList
        ariaLabel={COPY.list}
        name="home.meetings"
        query={meetingsAfter(new Date(nowMs).toISOString())}
        acquisitions={tableAcquisitions('calendar_events')}
        read={readMeeting}
        renderRow={renderMeeting}
        empty={EMPTY}
        header={<Greeting nowMs={nowMs} />}
        className={COLUMN}
      />
    </section>
  )
}

function Greeting({ nowMs }: { nowMs: number }) {
  const { timezone } = useTimezone()
  const [firstName] = useSelfIdentity()?.name.split(' ') ?? []
  const greeting = greetingAt(new Date(nowMs), timezone)
  return (
    <header className="px-6 pt-24 pb-3">
      <h1 className="type-display text-ink-1">{firstName ? `${greeting}, ${firstName}` : greeting}</h1>
      <h2 className="section-label mt-10">{COPY.list}</h2>
    </header>
  )
}
