import type { ProviderIdentity } from '@zenqo/contracts/settings/provider-status.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SEMANTIC_ICONS, type SemanticIconName } from '@zenqo/ui/icons/semantic-icons.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { ReactNode } from 'react'
import { setAccountScope, useAccountScope } from '../../connections/account-scope.ts'
import { useFolderCounts } from '../../mailbox/use-folder-counts.ts'
import { useAccountUnreadCounts } from '../../mailbox/use-unread-counts.ts'
import { AttentionDot } from '../../pieces/attention-dot.tsx'
import { TopBar } from '../../pieces/top-bar.tsx'
import { type FlatFolder, FOLDERS } from '../folders/folders.ts'
import type { TabSplit } from '../tabs/split-catalog.ts'
import { type InboxView, splitSlugView } from './views.ts'

const MAX_COUNTED = 99
const COPY = {
  title: 'Mailboxes',
  accounts: 'Accounts',
  connect: 'Connect a mail account',
  allAccounts: 'All accounts',
  splits: 'Split inboxes',
  folders: 'Folders',
  manage: 'Manage accounts',
}
const STATE_LABELS = new Map([
  ['syncing', 'Syncing'],
  ['needs_sign_in', 'Sign in again'],
])

function countLabel(count: number | null | undefined): string {
  if (!count || count < 0) return ''
  return count > MAX_COUNTED ? `${MAX_COUNTED}+` : String(count)
}

export interface MailboxPanelProps {
  activeView: InboxView
  tabs: readonly TabSplit[]
  /** In the order of the tabs. */
  unread: readonly number[]
  accounts: readonly ProviderIdentity[]
  addTab: ReactNode
  onSelectView: (view: InboxView) => void
  onManageAccounts: () => void
}

/** Accounts, splits and folders, beside the inbox. Its counts load only while it is open. */
export function MailboxPanel({
  activeView,
  tabs,
  unread,
  accounts,
  addTab,
  onSelectView,
  onManageAccounts,
}: MailboxPanelProps) {
  const { drafts } = useFolderCounts()
  const viewRow = (view: InboxView) => ({ selected: view === activeView, onSelect: () => onSelectView(view) })
  return (
    <nav aria-label={COPY.title} className="flex h-full w-64 flex-col rounded-lg border border-hairline bg-canvas">
      <TopBar className="pl-4.5">
        <h2 className="type-row-dense text-ink-1">{COPY.title}</h2>
      </TopBar>
      <div className="min-h-0 flex-1 overflow-y-auto px-2 pb-2">
        <Heading>{COPY.accounts}</Heading>
        {accounts.length > 0 ? (
          <AccountRows accounts={accounts} />
        ) : (
          <Row label={COPY.connect} mark={<Icon name="action.add" />} onSelect={onManageAccounts} />
        )}
        <Heading control={addTab}>{COPY.splits}</Heading>
        {tabs.map(({ slug, name }, index) => (
          <Row
            key={slug}
            label={name}
            count={countLabel(unread[index])}
            mark={<span className={cn('size-1.5 rounded-pill', unread[index] ? 'bg-ink-1' : 'bg-ink-5')} />}
            {...viewRow(splitSlugView(slug))}
          />
        ))}
        <Heading>{COPY.folders}</Heading>
        {(Object.keys(FOLDERS) as FlatFolder[]).map(folder => (
          <Row
            key={folder}
            label={FOLDERS[folder].title}
            count={folder === 'drafts' ? countLabel(drafts) : ''}
            mark={<Icon name={FOLDERS[folder].icon} />}
            {...viewRow(folder)}
          />
        ))}
      </div>
      <div className="border-t border-hairline p-2">
        <Button
          variant="tertiary"
          size="sm"
          shape="form"
          className="w-full justify-start font-medium"
          onClick={onManageAccounts}
        >
          {COPY.manage}
        </Button>
      </div>
    </nav>
  )
}

function AccountRows({ accounts }: Pick<MailboxPanelProps, 'accounts'>) {
  const accountScope = useAccountScope()
  const { all, byAccount } = useAccountUnreadCounts(
    accounts.map(({ connectionId }) => connectionId),
    true,
  )
  const accountRow = (id: string | null) => ({ selected: id === accountScope, onSelect: () => setAccountScope(id) })
  return (
    <>
      <Row
        label={COPY.allAccounts}
        count={countLabel(all)}
        mark={<Icon name="navigation.inbox" />}
        {...accountRow(null)}
      />
      {accounts.map(({ connectionId, email, accountState }) => (
        <Row
          key={connectionId}
          label={email}
          count={STATE_LABELS.get(accountState) ?? countLabel(byAccount.get(connectionId))}
          mark={
            accountState === 'needs_sign_in' ? <AttentionDot label={null} /> : <Icon name="navigation.accountMenu" />
          }
          {...accountRow(connectionId)}
        />
      ))}
    </>
  )
}

const Heading = ({ control, children }: { control?: ReactNode; children: string }) => (
  <div className="mt-3 flex h-7 items-center justify-between pl-2.5">
    <h3 className="section-label">{children}</h3>
    {control}
  </div>
)

function Icon({ name }: { name: SemanticIconName }) {
  const Glyph = SEMANTIC_ICONS[name]
  return <Glyph size={16} />
}

interface RowProps {
  label: string
  mark: ReactNode
  count?: string
  selected?: boolean
  onSelect: () => void
}

const Row = ({ label, mark, count, selected = false, onSelect }: RowProps) => (
  <button
    type="button"
    aria-current={selected ? 'page' : undefined}
    className={cn(
      'type-secondary flex h-8 w-full items-center gap-2.5 rounded-md px-2.5 text-left transition-colors',
      selected ? 'bg-surface-2 font-medium text-ink-1' : 'text-ink-2 hover:bg-surface-1',
      focusRing,
    )}
    onClick={onSelect}
  >
    <span aria-hidden="true" className={cn('flex w-4 shrink-0 justify-center', !selected && 'text-ink-4')}>
      {mark}
    </span>
    <span className="flex-1 truncate" title={label}>
      {label}
    </span>
    {count && <span className="type-meta shrink-0 text-ink-3">{count}</span>}
  </button>
)
