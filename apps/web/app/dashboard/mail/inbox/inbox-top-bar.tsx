import type { ProviderIdentity } from '@zenqo/contracts/settings/provider-status.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import type { ReactNode, Ref } from 'react'
import { setAccountScope } from '../../connections/account-scope.ts'
import { signInAgain } from '../../connections/connect-provider.ts'
import { AttentionDot } from '../../pieces/attention-dot.tsx'
import { HeaderSearchTrigger } from '../../pieces/header-search-trigger.tsx'
import { TopBar } from '../../pieces/top-bar.tsx'

const MailboxesGlyph = SEMANTIC_ICONS['navigation.sidebar']
const CloseGlyph = SEMANTIC_ICONS['action.close']
const ComposeGlyph = SEMANTIC_ICONS['action.edit']
const COPY = {
  mailboxes: 'Mailboxes',
  showAll: (email: string) => `Showing ${email}. Show all accounts`,
  compose: 'Compose',
  composeTooltip: 'New message (⌘N)',
  signInAgain: (email: string) => `Sign in to ${email} again to keep it syncing.`,
  signIn: 'Sign in',
}

export interface InboxTopBarProps {
  /** Gets the element in which a list shows its selection bar, in place of everything else. */
  selectionSlotRef: Ref<HTMLDivElement>
  isPanelOpen: boolean
  /** The account that the inbox is narrowed to. */
  scopedEmail: string | undefined
  onTogglePanel: () => void
  onCompose: () => void
  /** The title or the tabs. */
  children: ReactNode
}

export const InboxTopBar = ({
  selectionSlotRef,
  isPanelOpen,
  scopedEmail,
  onTogglePanel,
  onCompose,
  children,
}: InboxTopBarProps) => (
  <TopBar leading data-titlebar-inset={isPanelOpen ? 'off' : undefined} className="gap-3 pr-4">
    <div ref={selectionSlotRef} data-selection-slot="" className="peer flex min-w-0 flex-1 empty:hidden" />
    <div className="hidden peer-empty:contents">
      <IconButton
        aria-label={COPY.mailboxes}
        title={COPY.mailboxes}
        aria-expanded={isPanelOpen}
        className="aria-expanded:text-ink-1"
        onClick={onTogglePanel}
      >
        <MailboxesGlyph />
      </IconButton>
      <div className="-mx-1 flex h-full min-w-0 items-center gap-3 overflow-x-auto px-1 [scrollbar-width:none] *:shrink-0">
        {children}
      </div>
      {scopedEmail && !isPanelOpen && (
        <Button
          variant="neutral"
          size="sm"
          aria-label={COPY.showAll(scopedEmail)}
          className="font-medium"
          onClick={() => setAccountScope(null)}
        >
          <span className="max-w-56 truncate leading-normal">{scopedEmail}</span>
          <CloseGlyph className="size-3.5" />
        </Button>
      )}
      <div className="ml-auto flex items-center gap-1">
        <HeaderSearchTrigger />
        <IconButton aria-label={COPY.compose} title={COPY.composeTooltip} onClick={onCompose}>
          <ComposeGlyph />
        </IconButton>
      </div>
    </div>
  </TopBar>
)

export const SignInBanner = ({ identity }: { identity: ProviderIdentity }) => (
  <div
    role="status"
    className="flex min-h-11 shrink-0 items-center gap-2.5 border-b border-hairline bg-surface-1 px-4 py-1"
  >
    <AttentionDot label={null} className="mx-[4.5px]" />
    <span className="type-secondary flex-1 text-ink-2">{COPY.signInAgain(identity.email)}</span>
    <Button variant="secondary" size="sm" onClick={() => void signInAgain(identity)}>
      {COPY.signIn}
    </Button>
  </div>
)
