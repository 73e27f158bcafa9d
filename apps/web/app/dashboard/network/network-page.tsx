import type { ListQuery } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { tableAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { NETWORK_PEOPLE } from '@zenqo/hooks/records/people-lists.ts'
import { useIdentityDirectory } from '@zenqo/hooks/records/use-identity-directory.ts'
import { type Company, companyDisplay } from '@zenqo/local-db/display/company.ts'
import type { Row } from '@zenqo/local-db/engine/engine.ts'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { CompanyAvatar } from '@zenqo/ui/people/company-avatar.tsx'
import { type RefObject, useRef, useState } from 'react'
import { LiveList } from '../lists/live-list.tsx'
import { RetainedViews } from '../navigation/retained-views.tsx'
import { useRouteStateRegistration } from '../navigation/route-state.ts'
import { useLocalRouter, useSearchParams } from '../navigation/router.ts'
import { AddContactDialog } from '../people/add-contact-dialog.tsx'
import { ArchiveSurface } from '../people/archive-surface.tsx'
import { DuplicatesSurface } from '../people/duplicates-surface.tsx'
import { useCompanyChoices } from '../people/use-company-choices.ts'
import { NO_PEOPLE, readPerson, renderPerson } from '../pieces/person-rows.tsx'
import { RecordRow } from '../pieces/record-row.tsx'
import { SearchButton } from '../pieces/search-button.tsx'
import { SectionTabs } from '../pieces/section-tabs.tsx'
import { TopBar } from '../pieces/top-bar.tsx'

const COMPANIES_QUERY: ListQuery<Row> = {
  from: ({ userId, workspaceId }) =>
    sql`FROM user_companies WHERE user_id = ${userId} AND workspace_id = ${workspaceId}`,
  rows: (from, page) => sql`
  SELECT * ${from}
  ORDER BY is_watchlisted DESC, contact_count DESC, company_name NULLS LAST, id ${page}`,
}

const TABS = [
  { id: 'contacts', label: 'People' },
  { id: 'companies', label: 'Companies' },
  { id: 'duplicates', label: 'Duplicates' },
  { id: 'archive', label: 'Archive' },
] as const
type TabId = (typeof TABS)[number]['id']

const SURFACES = { contacts: People, companies: Companies, duplicates: DuplicatesSurface, archive: ArchiveSurface }
const AddContactGlyph = SEMANTIC_ICONS['action.contact']

const NO_COMPANIES = {
  icon: SEMANTIC_ICONS['status.company'],
  title: 'No companies yet',
  body: 'Companies appear automatically as you build your network.',
}

const readCompany = (row: Row) => {
  const company = companyDisplay(row)
  return { ...company, id: company.userCompanyId }
}

const renderCompany = ({ companyName, globalCompanyId, logoUrl, industry, contactCount }: Company) => (
  <RecordRow
    leading={<CompanyAvatar alt={companyName} seed={globalCompanyId} src={logoUrl} />}
    name={companyName}
    line={industry}
    trailing={contactCount === 1 ? '1 person' : `${contactCount} people`}
    href={`/dashboard/companies/${globalCompanyId}`}
  />
)

/** The people whom the user knows, and their companies. */
export default function NetworkPage() {
  const { path, replace } = useLocalRouter()
  const named = useSearchParams().get('tab')
  const [chosen, setTab] = useState(() => tabOf(named))
  const tab = named === null ? chosen : tabOf(named)
  const Surface = SURFACES[tab]
  const content = useRef<HTMLDivElement>(null)
  const [isAdding, setAdding] = useState(false)
  function choose(id: string) {
    setTab(tabOf(id))
    // The tab that the address names holds until the user chooses another.
    if (named !== null) replace(path)
  }
  useRouteStateRegistration({ key: 'network.active-tab', capture: () => tab, restore: value => setTab(tabOf(value)) })
  return (
    <section aria-label="Network" className="flex h-full flex-col">
      <TopBar>
        <SectionTabs ariaLabel="Network views" tabs={TABS} activeId={tab} onChange={choose} className="flex-1" />
        <SearchButton />
        {tab === 'contacts' && (
          <IconButton tooltip="Add contact" onClick={() => setAdding(true)}>
            <AddContactGlyph />
          </IconButton>
        )}
      </TopBar>
      <div
        ref={content}
        role="tabpanel"
        id={`tabpanel-${tab}`}
        aria-labelledby={`tab-${tab}`}
        className="min-h-0 flex-1"
      >
        <RetainedViews activeKey={tab} securityKey={null}>
          <Surface />
        </RetainedViews>
      </div>
      {isAdding && <AddContact anchorRef={content} onOpenChange={setAdding} />}
    </section>
  )
}

function AddContact(props: { anchorRef: RefObject<HTMLElement | null>; onOpenChange: (open: boolean) => void }) {
  const { items } = useCompanyChoices()
  return <AddContactDialog open companies={items} {...props} />
}

const tabOf = (value: unknown): TabId => TABS.find(({ id }) => id === value)?.id ?? 'contacts'

function People() {
  const rest = useIdentityDirectory('contacts')
  return (
    <LiveList
      ariaLabel="People"
      name="network.Contacts"
      query={NETWORK_PEOPLE}
      acquisitions={tableAcquisitions('contacts')}
      rest={rest}
      read={readPerson}
      renderRow={renderPerson}
      empty={NO_PEOPLE}
    />
  )
}

function Companies() {
  const rest = useIdentityDirectory('user_companies')
  return (
    <LiveList
      ariaLabel="Companies"
      name="network.Companies"
      query={COMPANIES_QUERY}
      acquisitions={tableAcquisitions('user_companies')}
      rest={rest}
      read={readCompany}
      renderRow={renderCompany}
      empty={NO_COMPANIES}
    />
  )
}
