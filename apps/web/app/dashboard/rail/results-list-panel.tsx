import { safeLinkedInProfileUrl } from '@zenqo/contracts/linkedin/addresses.ts'
import { Section } from '@zenqo/ui/panels/section.tsx'
import { openExternal } from '../../window/website.ts'
import { feedEventHref } from '../navigation/addresses.ts'
import { mailHref } from '../navigation/mail-address.ts'
import { useLocalRouter } from '../navigation/router.ts'
import { useContextPanelDispatch } from './context-panel.tsx'
import { PanelColumn } from './panel-column.tsx'
import { ResultsListRow } from './results-list-row.tsx'
import type { PanelProps, ResultsListItem, ResultsListView } from './views.ts'

const source = 'manual'

/** Opens nothing but a LinkedIn profile: the address comes from the assistant's tools. */
export function openExternalProfile(profileUrl: string): void {
  const address = safeLinkedInProfileUrl(profileUrl)
  if (address) openExternal(address)
}

export function ResultsListPanelContainer({ view: { heading, items } }: PanelProps<ResultsListView>) {
  const { drillDown } = useContextPanelDispatch()
  const { push } = useLocalRouter()
  function open(item: ResultsListItem) {
    switch (item.kind) {
      case 'contact':
        return drillDown({ type: 'profile', email: item.email ?? '', contactId: item.id, name: item.name, source })
      case 'company':
        return drillDown({ type: 'company', companyId: item.id, companyName: item.name, source })
      case 'task':
        return drillDown({ type: 'task', taskId: item.id, source })
      case 'email':
        return push(mailHref(item.id))
      case 'feed-event':
        return push(feedEventHref(item.id))
      case 'external-person':
        return openExternalProfile(item.profileUrl)
    }
  }
  return (
    <PanelColumn>
      <Section title={heading} count={items.length}>
        {items.length === 0 && <p className="type-secondary py-8 text-center text-ink-3">No results</p>}
        <ul className="-mx-2">
          {items.map(item => (
            <li key={`${item.kind}:${item.id}`}>
              <ResultsListRow item={item} onSelect={open} />
            </li>
          ))}
        </ul>
      </Section>
    </PanelColumn>
  )
}
