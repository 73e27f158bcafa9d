/*
 * Shows the network page with its four tabs, after handing an address that belongs to the map over
 * to a redirect. The tab comes from the address if that names one, and otherwise from local state,
 * which the route state registration can capture and restore. The shown tab then selects the
 * surface, the add button and the context that is reported to the agent chat.
 */
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { type RefObject, useEffect, useRef, useState } from 'react'
import { useAgentChatDispatch } from '../chat-session/use-agent-chat.ts'
import { deriveNetworkWorkingContext } from '../chat-session/working-selection.ts'
import { networkMapRedirectHref } from '../navigation/map-address.ts'
import { RetainedViews } from '../navigation/retained-views.tsx'
import { redirect } from '../navigation/route-control.ts'
import { useRouteStateRegistration } from '../navigation/route-state.ts'
import { useLocalRouter, useSearchParams } from '../navigation/router.ts'
import { AddContactDialog } from '../people/add-contact-dialog.tsx'
import { ArchiveSurface } from '../people/archive-surface.tsx'
import { DuplicatesSurface } from '../people/duplicates-surface.tsx'
import { useCompanyChoices } from '../people/use-company-choices.ts'
import { HeaderSearchTrigger } from '../pieces/header-search-trigger.tsx'
import { SectionTabs } from '../pieces/section-tabs.tsx'
import { TopBar } from '../pieces/top-bar.tsx'
import { useContextPanelState } from '../rail/context-panel.tsx'
import { CompaniesSurface, ContactsSurface } from './directory/surfaces.tsx'

const NETWORK_ROUTE_STATE_KEY = 'network.active-tab'

const TABS = [
  { id: 'contacts', label: 'Contacts' },
  { id: 'companies', label: 'Companies' },
  { id: 'duplicates', label: 'Duplicates' },
  { id: 'archive', label: 'Archive' },
] as const
type TabId = (typeof TABS)[number]['id']

/**
 * NetworkViews looks the component up by tab id, so each id in TABS needs an entry here.
 */
const SURFACES = {
  contacts: ContactsSurface,
  companies: CompaniesSurface,
  duplicates: DuplicatesSurface,
  archive: ArchiveSurface,
}
const AddContactGlyph = SEMANTIC_ICONS['action.contact']

/** The people whom the user knows, and their companies. */
export default function NetworkPage() {
  const mapHref = networkMapRedirectHref(useSearchParams())
  if (mapHref) redirect(mapHref)
  return <NetworkViews />
}

function NetworkViews() {
  const { path, replace } = useLocalRouter()
  const named = useSearchParams().get('tab')
  // The state starts from the address, so the same tab stays chosen if the parameter later
  // disappears.
  const [chosen, setTab] = useState(() => tabOf(named))
  // The address wins over the state: with tab=archive the archive shows whatever was chosen
  // before. An unknown name in the address shows the contacts, not the chosen tab.
  const tab = named === null ? chosen : tabOf(named)
  const Surface = SURFACES[tab]
  const content = useRef<HTMLDivElement>(null)
  const [isAdding, setAdding] = useState(false)
  function choose(id: string) {
    // Stored before the address changes, because the choice takes effect only when the address no
    // longer names a tab.
    setTab(tabOf(id))
    // The tab that the address names holds until the user chooses another.
    if (named !== null) replace(path)
  }
  useRouteStateRegistration({
    key: NETWORK_ROUTE_STATE_KEY,
    // Captures the tab on screen, which may come from the address and differ from the chosen one.
    capture: () => tab,
    // The restored value is untyped, so tabOf checks it. It sets the state alone; a tab named in
    // the address still wins.
    restore: value => setTab(tabOf(value)),
  })
  return (
    <section aria-label="Network" className="flex h-full flex-col">
      <TopBar>
        <SectionTabs ariaLabel="Network views" tabs={TABS} activeId={tab} onChange={choose} className="flex-1" />
        <HeaderSearchTrigger />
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
      <WorkingContext tab={tab} />
      {isAdding && <AddContactDialogLoader anchorRef={content} onOpenChange={setAdding} />}
    </section>
  )
}

/**
 * Rendered only while a contact is being added, so the company choices are not requested by this
 * page before that. The dialog is open for as long as it is mounted, and onOpenChange(false)
 * closes it by unmounting.
 */
function AddContactDialogLoader(props: {
  anchorRef: RefObject<HTMLElement | null>
  onOpenChange: (open: boolean) => void
}) {
  const { items } = useCompanyChoices()
  return <AddContactDialog open companies={items} {...props} />
}

/**
 * Anything that is not the id of a tab, null included, becomes 'contacts'.
 */
const tabOf = (value: unknown): TabId => TABS.find(({ id }) => id === value)?.id ?? 'contacts'

/** Tells Qiro who is selected in the rail. A component of its own, so that a change of the rail doesn't render the page. */
function WorkingContext({ tab }: { tab: TabId }) {
  const { setNetworkWorkingContext } = useAgentChatDispatch()
  const { stack, anchor } = useContextPanelState().state
  // The top of the rail's stack counts first; the anchor's view is used only while the stack is
  // empty.
  const selected = stack.at(-1) ?? anchor?.view
  useEffect(() => {
    // The tab is passed under the same key that the route state uses, so the two must stay in
    // step.
    setNetworkWorkingContext(deriveNetworkWorkingContext(selected, { [NETWORK_ROUTE_STATE_KEY]: tab }))
  }, [selected, tab, setNetworkWorkingContext])
  return null
}
