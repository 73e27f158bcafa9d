import { Qualifier } from '@zenqo/ui/buttons/qualifier.tsx'
import { SEMANTIC_ICONS, type SemanticIconName } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useEffect, useEffectEvent, useRef, useState, type ReactNode } from 'react'
import { useAdmission } from '../../../start/admission/admission-state.ts'
import { AttentionDot } from '../../pieces/attention-dot.tsx'
import { useSelfIdentity } from '../self-identity.tsx'
import { sidebarRow } from '../sidebar/sidebar-row.ts'
import { OPEN_FEEDBACK_EVENT } from '../signals.ts'
import { useConnectionsNeedAttention } from '../slots/connections.tsx'
import { FeedbackDialog } from '../slots/feedback.tsx'
import { isTypingTarget } from '../typing-target.ts'
import { DesktopUpdateStatus } from './desktop-update-status.tsx'
import { useInvitationAvailability } from './invitation-availability.ts'
import { MenuLink, menuRow } from './menu-link.tsx'
import { AccountSyncRow } from './sync-row.tsx'
import { useSignOut } from './use-sign-out.ts'

const AccountGlyph = SEMANTIC_ICONS['navigation.accountMenu']
const FeedbackGlyph = SEMANTIC_ICONS['action.positiveFeedback']
const COPY = {
  account: 'Account',
  accountNeedsAttention: 'Account, connections need attention',
  card: 'Profile & card',
  settings: 'Settings',
  integrations: 'Integrations',
  invite: 'Invite',
  shareCard: 'Share my card',
  feedback: 'Send feedback',
  early: 'Early',
  signOut: 'Sign out',
  signingOut: 'Signing out…',
}

/** The user's own places, at the foot of the sidebar. */
export function AccountMenu() {
  const { email } = useAdmission().context
  const needsAttention = useConnectionsNeedAttention()
  const [isOpen, setOpen] = useState(false)
  const [isFeedbackOpen, setFeedbackOpen] = useState(false)
  const trigger = useRef<HTMLButtonElement>(null)
  const signOut = useSignOut()

  const openFeedback = useEffectEvent(() => {
    setOpen(false)
    setFeedbackOpen(true)
  })
  useEffect(() => {
    const ending = new AbortController()
    const { signal } = ending
    window.addEventListener(OPEN_FEEDBACK_EVENT, () => openFeedback(), { signal })
    window.addEventListener('keydown', event => isFeedbackShortcut(event) && openFeedback(), { signal })
    return () => ending.abort()
  }, [])

  return (
    <>
      <DropdownMenu open={isOpen} onOpenChange={setOpen}>
        <DropdownMenuTrigger
          ref={trigger}
          aria-label={needsAttention ? COPY.accountNeedsAttention : COPY.account}
          className={cn(sidebarRow, 'text-ink-3 data-popup-open:bg-tab-pill data-popup-open:text-ink-1')}
        >
          <span className="relative flex">
            <AccountGlyph size={16} />
            {needsAttention && <AttentionDot label={null} className="absolute -top-0.5 -right-0.5" />}
          </span>
          <span className="truncate">{email}</span>
        </DropdownMenuTrigger>
        <DropdownMenuContent side="top" align="start" collisionPadding={12} className="w-70 max-w-[calc(100vw-24px)]">
          <Card seed={email ?? ''} />
          <DropdownMenuSeparator />
          <AccountSyncRow />
          <PageEntry href="/dashboard/settings" icon="navigation.settings" label={COPY.settings}>
            <span aria-hidden="true" className="type-meta text-ink-4">
              ⌘,
            </span>
          </PageEntry>
          <PageEntry href="/dashboard/settings/integrations" icon="action.link" label={COPY.integrations}>
            {needsAttention && <AttentionDot />}
          </PageEntry>
          <PageEntry href="/dashboard/settings/account/invites" icon="action.invite" label={COPY.invite}>
            <InvitationsLeft />
          </PageEntry>
          <PageEntry href="/dashboard/settings/profile/card" icon="action.qrCode" label={COPY.shareCard} />
          <DropdownMenuSeparator />
          <DropdownMenuItem className={menuRow} onSelect={() => setFeedbackOpen(true)}>
            <FeedbackGlyph size={16} />
            <span className="flex-1">{COPY.feedback}</span>
            <Qualifier>{COPY.early}</Qualifier>
          </DropdownMenuItem>
          <DesktopUpdateStatus />
          <DropdownMenuSeparator />
          <DropdownMenuItem
            closeOnClick={false}
            disabled={signOut.isRunning}
            className={cn(menuRow, 'text-ink-3')}
            onSelect={signOut.run}
          >
            {signOut.isRunning ? COPY.signingOut : COPY.signOut}
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <FeedbackDialog open={isFeedbackOpen} onOpenChange={setFeedbackOpen} finalFocus={trigger} />
    </>
  )
}

function Card({ seed }: { seed: string }) {
  const identity = useSelfIdentity()
  const name = identity?.name ?? COPY.account
  return (
    <MenuLink href="/dashboard/settings/profile">
      <PersonAvatar pixels={28} name={name} seed={seed} src={identity?.portraitUrl} />
      <span className="min-w-0">
        <span className="block truncate font-medium">{name}</span>
        <span className="type-meta block text-ink-4">{COPY.card}</span>
      </span>
    </MenuLink>
  )
}

interface PageEntryProps {
  href: string
  icon: SemanticIconName
  label: string
  /** Stands at the end. */
  children?: ReactNode
}

function PageEntry({ href, icon, label, children }: PageEntryProps) {
  const Icon = SEMANTIC_ICONS[icon]
  return (
    <MenuLink href={href}>
      <Icon size={16} />
      <span className="flex-1">{label}</span>
      {children}
    </MenuLink>
  )
}

function InvitationsLeft() {
  const remaining = useInvitationAvailability()
  return remaining !== null && <span className="type-meta text-ink-4">{remaining} left</span>
}

const isFeedbackShortcut = (event: KeyboardEvent): boolean =>
  event.key.toLowerCase() === 'f' &&
  event.shiftKey &&
  (event.metaKey || event.ctrlKey) &&
  !event.altKey &&
  !event.defaultPrevented &&
  !isTypingTarget(event.target)
