import type { ListQuery } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useIdentityDirectory } from '@zenqo/hooks/records/use-identity-directory.ts'
import { feedEventDisplay } from '@zenqo/local-db/display/feed-event.ts'
import { str } from '@zenqo/local-db/display/read-fields.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { CompanyAvatar } from '@zenqo/ui/people/company-avatar.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { LiveList } from '../lists/live-list.tsx'
import { GlyphTile } from '../pieces/glyph-tile.tsx'
import { Page } from '../pieces/page.tsx'
import { RecordRow } from '../pieces/record-row.tsx'
import { SearchButton } from '../pieces/search-button.tsx'
import { useContextPanelDispatch } from '../rail/context-panel.tsx'
import { HoverCompany, HoverContact } from '../rail/hover.tsx'

const FEED_QUERY: ListQuery<Row> = {
  from: ({ userId, workspaceId }) =>
    sql`FROM feed_events AS f WHERE f.user_id = ${userId} AND f.workspace_id = ${workspaceId} AND f.is_dismissed = false`,
  rows: (from, page) => sql`
  SELECT f.*, c.full_name AS contact_name, c.photo_url
  FROM (SELECT * ${from} ORDER BY is_pinned DESC, created_at DESC, id ${page}) AS f
  LEFT JOIN contacts AS c ON c.id = f.contact_id
  ORDER BY f.is_pinned DESC, f.created_at DESC, f.id`,
}

const SOURCE = 'feed-event'
const PINNED = 'Pinned · '
const EMPTY = {
  icon: SEMANTIC_ICONS['navigation.feed'],
  title: 'Nothing new yet',
  body: 'Changes in your network appear here.',
}

type FeedItem = NonNullable<ReturnType<typeof readFeedItem>>

function readFeedItem(row: Row) {
  const event = feedEventDisplay(row)
  return event && { ...event, contactName: str(row, 'contact_name'), photoUrl: str(row, 'photo_url') }
}

const renderFeedItem = (item: FeedItem) => <FeedRow item={item} />

function FeedPicture({ item }: { item: FeedItem }) {
  if (item.contactName !== null)
    return <PersonAvatar name={item.contactName} seed={item.contactId} src={item.photoUrl} />
  if (item.companyName === null) return <GlyphTile icon={SEMANTIC_ICONS['status.announcement']} />
  return <CompanyAvatar alt={item.companyName} seed={item.companyId} src={item.companyLogoUrl} />
}

function FeedRow({ item }: { item: FeedItem }) {
  const { showProfile, showCompany } = useContextPanelDispatch()
  const { contactId, companyId } = item
  const name = (contactId ? item.contactName : item.companyName) ?? undefined
  function open() {
    if (contactId) showProfile('', contactId, SOURCE, name)
    else if (companyId) showCompany(companyId, name, SOURCE)
  }
  const row = (
    <RecordRow
      leading={<FeedPicture item={item} />}
      name={item.title}
      line={item.description ?? wordsOf(item.eventType)}
      trailing={
        <>
          {item.isPinned && PINNED}
          <Time iso={item.createdAt} mode="relative" />
        </>
      }
      isNew={!item.isRead}
      onActivate={contactId || companyId ? open : undefined}
    />
  )
  return contactId ? (
    <HoverContact source={SOURCE} contactId={contactId} name={name}>
      {row}
    </HoverContact>
  ) : (
    <HoverCompany companyId={companyId} companyName={name}>
      {row}
    </HoverCompany>
  )
}

/** "Job change" for "job_change". */
const wordsOf = (eventType: string) => eventType.charAt(0).toUpperCase() + eventType.slice(1).replaceAll('_', ' ')

/** What is new about the people and companies that the user knows. */
export default function FeedPage() {
  useIdentityDirectory('contacts')
  return (
    <Page title="Feed" trailing={<SearchButton />}>
      <LiveList
        ariaLabel="Feed"
        name="feed.all"
        query={FEED_QUERY}
        acquisitions={tableAcquisitions('feed_events')}
        read={readFeedItem}
        renderRow={renderFeedItem}
        empty={EMPTY}
      />
    </Page>
  )
}
