import { useCompanyContacts } from '@zenqo/hooks/records/use-company-contacts.ts'
import { useCompanyRecord } from '@zenqo/hooks/records/use-company-record.ts'
import { CompanyAvatar } from '@zenqo/ui/people/company-avatar.tsx'
import { PageBack } from '../navigation/page-back.tsx'
import { usePrimaryViewReady } from '../navigation/primary-view.tsx'
import { expectRecord, useRecordId } from '../navigation/record-page.ts'
import { Page } from '../pieces/page.tsx'
import { renderPerson } from '../pieces/person-rows.tsx'

const MAX_PEOPLE = 120
const PEOPLE = 'People you know'

export default function CompanyPage() {
  const id = useRecordId()
  const { data: company, ...reading } = useCompanyRecord(id)
  const { data: people } = useCompanyContacts(id, MAX_PEOPLE)
  usePrimaryViewReady(company !== null)
  expectRecord(company, reading)
  return (
    <Page
      title={company?.companyName ?? ''}
      leading={<PageBack parentHref="/dashboard/network?tab=companies" parentLabel="Network" />}
    >
      {company && (
        <div className="mx-auto h-full max-w-[720px] overflow-y-auto py-12">
          <div className="flex items-center gap-5 px-6">
            <CompanyAvatar size="2xl" alt={company.companyName} seed={id} src={company.logoUrl} />
            <div className="min-w-0">
              <h2 className="type-title-1 text-ink-1">{company.companyName}</h2>
              <p className="type-body mt-1 text-ink-2">{company.industry}</p>
            </div>
          </div>
          {people.length > 0 && <h3 className="section-label mt-10 mb-2 px-6">{PEOPLE}</h3>}
          <ul>
            {people.map(person => (
              <li key={person.id}>{renderPerson(person)}</li>
            ))}
          </ul>
        </div>
      )}
    </Page>
  )
}
