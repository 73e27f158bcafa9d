import { Qualifier } from '@zenqo/ui/buttons/qualifier.tsx'
import { SEMANTIC_ICONS, type SemanticIconName } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import type { ReactNode, RefObject } from 'react'
import { SETTINGS_HREF, integrationsHref, settingsHref } from '../../navigation/addresses.ts'
import { useAdmission } from '../../../session/admission-state.ts'
import { AttentionDot } from '../../pieces/attention-dot.tsx'
import { hasUnsavedWork } from '../../account/discard-question.tsx'
import { useSelfIdentity } from '../../account/self-identity.tsx'
import { resetCompose } from '../../compose/compose-sessions.ts'
import { useConnectionsNeedAttention } from '../../connections/connections-store.tsx'
import { DesktopUpdateStatus } from './desktop-update-status.tsx'
import { useInvitationAvailability } from './invitation-availability.ts'
import { MenuLink, menuRow } from './menu-link.tsx'
import { AccountSyncRow } from './sync-row.tsx'
import { useSignOut } from '../../account/use-sign-out.ts'

const FeedbackGlyph = SEMANTIC_ICONS['action.positiveFeedback']
const COPY = {
  account: 'Account',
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

export interface AccountMenuLayerProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** The button that the menu stands above. */
  anchor: RefObject<HTMLButtonElement | null>
  onFeedback: () => void
}

/** The user's own places. */
export default function AccountMenuLayer({ open, onOpenChange, anchor, onFeedback }: AccountMenuLayerProps) {
  const { email } = useAdmission().context
  const needsAttention = useConnectionsNeedAttention()
  const signOut = useSignOut(resetCompose)
  return (
    <DropdownMenu open={open} onOpenChange={onOpenChange}>
      <DropdownMenuContent
        anchor={anchor}
        aria-label={COPY.account}
        side="top"
        align="start"
        collisionPadding={12}
        className="w-70 max-w-[calc(100vw-24px)]"
      >
        <Card seed={email ?? ''} />
        <DropdownMenuSeparator />
        <AccountSyncRow />
        <PageEntry href={SETTINGS_HREF} icon="navigation.settings" label={COPY.settings}>
          <span aria-hidden="true" className="type-meta text-ink-4">
            ⌘,
          </span>
        </PageEntry>
        <PageEntry href={integrationsHref()} icon="action.link" label={COPY.integrations}>
          {needsAttention && <AttentionDot />}
        </PageEntry>
        <PageEntry href={settingsHref('account/invites')} icon="action.invite" label={COPY.invite}>
          <InvitationsLeft />
        </PageEntry>
        <PageEntry href={settingsHref('profile/card')} icon="action.qrCode" label={COPY.shareCard} />
        <DropdownMenuSeparator />
        <DropdownMenuItem className={menuRow} onSelect={onFeedback}>
          <FeedbackGlyph size={16} />
          <span className="flex-1">{COPY.feedback}</span>
          <Qualifier>{COPY.early}</Qualifier>
        </DropdownMenuItem>
        <DesktopUpdateStatus />
        <DropdownMenuSeparator />
        <DropdownMenuItem
          // The question would stand behind the menu.
          closeOnClick={hasUnsavedWork()}
          disabled={signOut.isRunning}
          className={cn(menuRow, 'text-ink-3')}
          onSelect={signOut.run}
        >
          {signOut.isRunning ? COPY.signingOut : COPY.signOut}
        </DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

function Card({ seed }: { seed: string }) {
  const identity = useSelfIdentity()
  const name = identity?.name ?? COPY.account
  return (
    <MenuLink href={settingsHref('profile')}>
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
