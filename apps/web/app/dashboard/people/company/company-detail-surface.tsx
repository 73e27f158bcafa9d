import { useCompanyRecord } from '@zenqo/hooks/records/use-company-record.ts'
import { companyIdentity } from '@zenqo/local-db/display/company.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { PlaceholderBar } from '@zenqo/ui/loading/placeholder-shapes.tsx'
import { useState } from 'react'
import { networkHref } from '../../navigation/addresses.ts'
import { Link } from '../../navigation/link.tsx'
import { usePrimaryViewReady } from '../../navigation/primary-view.tsx'
import { useSearchParams } from '../../navigation/router.ts'
import { EntityTabs } from '../entity/entity-pieces.tsx'
import { EntityProfileLayout } from '../entity/entity-profile-layout.tsx'
import { useCompanyDetail } from '../use-company-detail.ts'
import { CompanyFacts } from './company-facts.tsx'
import { ContactsTab } from './contacts-tab.tsx'
import { CompanyNotes } from './notes-tab.tsx'
import { CompanyOverview } from './overview-tab.tsx'
import { SignalsTab } from './signals-tab.tsx'
import { useCompanyPeople } from './use-company-people.ts'

const CompanyGlyph = SEMANTIC_ICONS['status.company']
const TABS = [
  { id: 'overview', label: 'Overview' },
  { id: 'contacts', label: 'Contacts' },
  { id: 'signals', label: 'Signals' },
  { id: 'notes', label: 'Notes' },
] as const

const parseTab = (value: string | null) => TABS.find(({ id }) => id === value)?.id ?? 'overview'

/** The address chooses the tab whenever its value changes. Choosing one here leaves the address alone. */
function useTab() {
  const named = useSearchParams().get('tab')
  const [choice, setChoice] = useState({ named, tab: parseTab(named) })
  if (choice.named !== named) setChoice({ named, tab: parseTab(named) })
  return [choice.tab, (tab: typeof choice.tab) => setChoice({ named, tab })] as const
}

export function CompanyDetailSurface({ companyId }: { companyId: string }) {
  const record = useCompanyRecord(companyId)
  const detail = useCompanyDetail(companyId)
  const people = useCompanyPeople(companyId)
  const [tab, setTab] = useTab()
  const hasContent = record.data !== null || detail.data !== null
  const isLoading = record.isLoading || detail.loading
  const hasFailed = record.error !== null || detail.error !== null
  const outcomeWithoutContent = hasFailed ? 'error' : 'empty'
  usePrimaryViewReady(hasContent || !isLoading || hasFailed, hasContent ? 'content' : outcomeWithoutContent)

  if (!hasContent && record.error) return <LoadFailure onRetry={record.refetch} />
  if (detail.notFound && !record.data && !record.isLoading) return <NotFound />
  if (!hasContent && isLoading) {
    return (
      <EntityProfileLayout kind="company" name="" imageSrc={null} loading>
        <PlaceholderBar width="40%" />
        <PlaceholderBar width="25%" />
      </EntityProfileLayout>
    )
  }
  const catalog = detail.data?.company ?? null
  const { name, logoUrl } = companyIdentity(companyId, record.data, catalog)
  const total = people.counts?.total ?? null
  return (
    <EntityProfileLayout
      kind="company"
      name={name}
      imageSrc={logoUrl}
      seed={name}
      recordHeader={
        <>
          <h1 className="type-title-1 wrap-break-word text-ink-1 select-text">{name}</h1>
          <CompanyFacts
            name={name}
            record={record.data}
            catalog={catalog}
            total={total}
            onShowContacts={() => setTab('contacts')}
          />
        </>
      }
    >
      <EntityTabs label="Company views" tabs={TABS} activeId={tab} onChange={setTab}>
        <div className="flex flex-col gap-8 pt-7">
          {tab === 'overview' && <CompanyOverview detail={detail} total={total} />}
          {tab === 'contacts' && <ContactsTab {...people} />}
          {tab === 'signals' && <SignalsTab detail={detail} name={name} />}
          {tab === 'notes' && <CompanyNotes companyId={companyId} name={name} />}
        </div>
      </EntityTabs>
    </EntityProfileLayout>
  )
}

const LoadFailure = ({ onRetry }: { onRetry: () => unknown }) => (
  <EmptyState
    variant="action"
    icon={CompanyGlyph}
    title="Company could not load"
    action={
      <Button variant="secondary" onClick={() => onRetry()}>
        Try again
      </Button>
    }
  />
)

const NotFound = () => (
  <EmptyState
    variant="action"
    icon={CompanyGlyph}
    title="Company not found"
    action={
      <Button asChild variant="secondary">
        <Link href={networkHref('companies')}>Back to Companies</Link>
      </Button>
    }
  />
)
