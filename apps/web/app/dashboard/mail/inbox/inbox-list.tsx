import { Button } from '@zenqo/ui/buttons/button.tsx'
import { EmptyState } from '@zenqo/ui/empty/empty-state.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import type { ReactNode } from 'react'
import { integrationsHref } from '../../navigation/addresses.ts'
import { Link } from '../../navigation/link.tsx'
import { DraftsTab } from '../folders/drafts-tab.tsx'
import { FolderTab, SentTab } from '../folders/folder-tabs.tsx'
import { isFlatFolder } from '../folders/folders.ts'
import type { ListViewProps } from '../list/list-view.ts'
import { MailFirstLoad, MailReachLine } from '../list/loading-lines.tsx'
import { SplitTab } from '../split/split-tab.tsx'
import type { ResolvedSplit } from '../tabs/split-catalog.ts'
import type { InboxState } from './use-inbox-state.ts'
import type { InboxView } from './views.ts'

const MailGlyph = SEMANTIC_ICONS['action.email']
const COPY = {
  title: 'Inbox Intelligence',
  body: 'Half of your relationship data lives in your inbox.',
  connect: 'Connect email',
}

export interface InboxListProps extends Pick<ListViewProps, 'selectedId' | 'onOpen'> {
  view: InboxView
  /** Undefined for a folder. */
  split: ResolvedSplit | undefined
  mailbox: { state: InboxState; retry: () => void }
}

/** The list of one view. Without rows, the state of the mailbox goes before the list's own empty state. */
export function InboxList({ view, split, mailbox: { state, retry }, ...opening }: InboxListProps) {
  const noMailAccount = state === 'not-connected' || state === 'connection-revoked'
  let emptyState: ReactNode = null
  if (noMailAccount) emptyState = <InboxConnectionEmpty splitSlug={split?.slug ?? 'important'} />
  if (state === 'failed') emptyState = <MailReachLine retry={retry} />
  if (state === 'seeding') emptyState = <MailFirstLoad />

  const props = { ...opening, emptyState, noMailAccount }
  if (view === 'all' || !isFlatFolder(view)) return split && <SplitTab split={split} {...props} />
  if (view === 'drafts') return <DraftsTab emptyState={emptyState} noMailAccount={noMailAccount} />
  return view === 'sent' ? <SentTab {...props} /> : <FolderTab folder={view} {...props} />
}

function InboxConnectionEmpty({ splitSlug }: { splitSlug: string }) {
  const action = (
    <Button asChild>
      <Link href={integrationsHref({ connect: 'mail', inbox: splitSlug })}>{COPY.connect}</Link>
    </Button>
  )
  return <EmptyState variant="action" icon={MailGlyph} title={COPY.title} body={COPY.body} action={action} />
}
