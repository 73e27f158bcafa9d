import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { PlaceholderGroup } from '@zenqo/ui/loading/placeholder-group.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { useState } from 'react'
import { FloatingNotice } from '../../local-data/floating-notice.tsx'
import { UnloadedRow, WindowedList } from '../lists/windowed-list.tsx'
import type { ConversationEmail } from '../mailbox/inbox-email.ts'
import { ConversationFirstWindowsProvider, useSplitEmails, useSplitFirstWindows } from '../mailbox/use-split-emails.ts'
import { useSplitUnreadCounts } from '../mailbox/use-unread-counts.ts'
import { mailHref, threadHref } from '../navigation/mail-address.ts'
import { RecordRow } from '../pieces/record-row.tsx'
import { SearchButton } from '../pieces/search-button.tsx'
import { TopBar } from '../pieces/top-bar.tsx'
import { inboxTabOf, InboxTabs } from './tabs/inbox-tabs.tsx'
import { addableTabs, stripTabs, type TabSplit } from './tabs/split-catalog.ts'
import { useInboxTabEdit } from './tabs/use-inbox-tab-edit.ts'
import { useSplitCatalog } from './tabs/use-split-catalog.ts'

const AddGlyph = SEMANTIC_ICONS['action.add']
const MailGlyph = SEMANTIC_ICONS['navigation.inbox']
const COPY = {
  title: 'Inbox',
  add: 'Add a tab',
  empty: 'Nothing here',
  failed: 'Mail could not load',
  incomplete: 'Some of this list could not load.',
  retry: 'Try again',
}
/** A row that lies in the window with this offset, whatever lead the window keeps. */
const INTO_WINDOW = 30

/** The tabs of the inbox over plain rows. */
export function SplitInbox() {
  const { splits } = useSplitCatalog()
  const strip = stripTabs(splits)
  const edit = useInboxTabEdit(splits)
  const firstWindows = useSplitFirstWindows(strip)
  const unread = useSplitUnreadCounts(strip, true)
  const [chosenId, setChosenId] = useState<string | null>(null)
  const active = strip.find(split => inboxTabOf(split).id === chosenId) ?? strip[0]
  const activeId = active ? inboxTabOf(active).id : ''

  return (
    <section aria-label={COPY.title} className="flex h-full flex-col">
      <TopBar className="justify-between">
        <InboxTabs
          tabs={strip.map(inboxTabOf)}
          unread={unread}
          activeId={activeId}
          onChange={setChosenId}
          onMove={(slug, direction) => {
            setChosenId(activeId)
            void edit({ kind: 'move', slug, direction })
          }}
          onRemove={slug => void edit({ kind: 'remove', slug })}
          trailing={<AddTabMenu splits={addableTabs(splits)} onAdd={slug => void edit({ kind: 'add', slug })} />}
        />
        <SearchButton />
      </TopBar>
      <div role="tabpanel" id={`tabpanel-${activeId}`} aria-labelledby={`tab-${activeId}`} className="min-h-0 flex-1">
        <ConversationFirstWindowsProvider value={firstWindows}>
          {active && <SplitRows key={active.slug} split={active} />}
        </ConversationFirstWindowsProvider>
      </div>
    </section>
  )
}

/** Team and VIP need their senders chosen first, so they aren't offered here. */
function AddTabMenu({ splits, onAdd }: { splits: readonly TabSplit[]; onAdd: (slug: string) => void }) {
  const offered = splits.filter(({ slug }) => slug !== 'team' && slug !== 'vip')
  if (offered.length === 0) return null
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <IconButton size="sm" aria-label={COPY.add}>
          <AddGlyph />
        </IconButton>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">
        {offered.map(({ slug, name }) => (
          <DropdownMenuItem key={slug} onSelect={() => onAdd(slug)}>
            {name}
          </DropdownMenuItem>
        ))}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

const renderRow = (email: ConversationEmail) => (
  <RecordRow
    leading={<PersonAvatar name={email.fromName} seed={email.fromEmail} src={email.photoUrl} />}
    name={email.fromName}
    line={[email.subject, email.snippet].filter(Boolean).join(' — ')}
    trailing={<Time iso={email.receivedAtIso} mode="message" />}
    isNew={!email.isRead}
    href={email.messageId ? mailHref(email.messageId) : threadHref(email.id)}
  />
)

function SplitRows({ split }: { split: TabSplit }) {
  const { emails, isLoading, error, retry, window } = useSplitEmails(split)
  const action = (
    <Button variant="secondary" size="sm" onClick={retry}>
      {COPY.retry}
    </Button>
  )
  if (error && window.total === 0) {
    return <EmptyState variant="action" icon={MailGlyph} title={COPY.failed} action={action} />
  }
  const placeholder = (
    <div className="py-2">
      {[0, 1, 2, 3, 4].map(index => (
        <UnloadedRow key={index} index={index} />
      ))}
    </div>
  )
  return (
    <PlaceholderGroup loading={isLoading} placeholder={placeholder} className="h-full">
      {window.total === 0 ? (
        <EmptyState variant="idle" icon={MailGlyph} title={COPY.empty} body={split.description} />
      ) : (
        <WindowedList
          ariaLabel={COPY.title}
          name={`inbox.${split.slug}`}
          rows={emails}
          offset={window.offset}
          total={window.total}
          onOffset={offset => window.setStart(offset + INTO_WINDOW)}
          renderRow={renderRow}
        />
      )}
      <FloatingNotice isShown={error !== null}>
        {COPY.incomplete}
        {action}
      </FloatingNotice>
    </PlaceholderGroup>
  )
}
