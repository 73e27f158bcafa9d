import type { ListQuery } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { str } from '@zenqo/local-db/display/read-fields.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { LiveList } from '../lists/live-list.tsx'
import { usePrimaryViewReady } from '../navigation/primary-view.tsx'
import { useMatchedParams } from '../navigation/router.ts'
import { GlyphTile } from '../pieces/glyph-tile.tsx'
import { Page } from '../pieces/page.tsx'
import { RecordRow } from '../pieces/record-row.tsx'

const CONNECTIONS_QUERY: ListQuery<Row> = {
  from: ({ userId, workspaceId }) =>
    sql`FROM provider_connections WHERE user_id = ${userId} AND workspace_id = ${workspaceId} AND deactivated_at IS NULL`,
  rows: (from, page) => sql`SELECT id, provider, email ${from} ORDER BY created_at, id ${page}`,
}

const PROVIDERS: Readonly<Record<string, string>> = { gmail: 'Gmail', outlook: 'Outlook' }
const COPY = { title: 'Settings', list: 'Connected accounts' }
const EMPTY = {
  icon: SEMANTIC_ICONS['action.link'],
  title: 'No connected accounts',
  body: 'Mail and calendar accounts that you connect appear here.',
}

const LATER = {
  icon: SEMANTIC_ICONS['navigation.settings'],
  title: 'Not here yet',
  body: 'This version has no settings for your profile, your card or your invitations.',
}

interface Connection {
  id: string
  provider: string | null
  email: string | null
}

const readConnection = (row: Row): Connection => ({
  id: String(row['id']),
  provider: str(row, 'provider'),
  email: str(row, 'email'),
})

const renderConnection = ({ provider, email }: Connection) => {
  const account = provider && (PROVIDERS[provider] ?? provider)
  return <RecordRow leading={<GlyphTile icon={EMPTY.icon} />} name={email ?? account ?? ''} line={account} />
}

export default function SettingsPage() {
  const [section = 'integrations'] = useMatchedParams()['slug'] ?? []
  return <Page title={COPY.title}>{section === 'integrations' ? <Connections /> : <LaterSection />}</Page>
}

function LaterSection() {
  usePrimaryViewReady(true, 'empty')
  return <EmptyState variant="idle" {...LATER} />
}

const Connections = () => (
  <LiveList
    ariaLabel={COPY.list}
    name="settings.connections"
    query={CONNECTIONS_QUERY}
    acquisitions={tableAcquisitions('provider_connections')}
    read={readConnection}
    renderRow={renderConnection}
    empty={EMPTY}
    header={<h2 className="section-label px-6 pt-4 pb-2">{COPY.list}</h2>}
  />
)
