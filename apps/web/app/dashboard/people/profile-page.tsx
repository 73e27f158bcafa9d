import { useContactRecord } from '@zenqo/hooks/records/use-contact-record.ts'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { PageBack } from '../navigation/page-back.tsx'
import { usePrimaryViewReady } from '../navigation/primary-view.tsx'
import { expectRecord, useRecordId } from '../navigation/record-page.ts'
import { Page } from '../pieces/page.tsx'
import { positionOf } from '../pieces/person-rows.tsx'

export default function ProfilePage() {
  const { data: person, ...reading } = useContactRecord(useRecordId())
  usePrimaryViewReady(person !== null)
  expectRecord(person, reading)
  const place = [person?.locationCity, person?.locationCountry].filter(Boolean).join(', ')
  return (
    <Page
      title={person?.fullName ?? ''}
      leading={<PageBack parentHref="/dashboard/network?tab=contacts" parentLabel="Network" />}
    >
      {person && (
        <div className="mx-auto flex h-full max-w-[720px] flex-col gap-8 overflow-y-auto px-6 py-12">
          <div className="flex items-center gap-5">
            <PersonAvatar pixels={72} name={person.fullName} seed={person.id} src={person.photoUrl} />
            <div className="min-w-0">
              <h2 className="type-title-1 text-ink-1">{person.fullName}</h2>
              <p className="type-body mt-1 text-ink-2">{positionOf(person)}</p>
              {place && <p className="type-secondary text-ink-3">{place}</p>}
            </div>
          </div>
          {person.bio && <p className="type-body whitespace-pre-line text-ink-2 select-text">{person.bio}</p>}
        </div>
      )}
    </Page>
  )
}
