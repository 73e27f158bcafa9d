import { Badge } from '@zenqo/ui/buttons/badge.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { DropdownMenuItem, DropdownMenuRadioGroup, DropdownMenuRadioItem } from '@zenqo/ui/layers/dropdown-menu.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useState } from 'react'
import { signInAgain } from '../../connections/connect-provider.ts'
import { ConnectionTile } from '../../connections/connection-tile.tsx'
import { mailKind } from '../../connections/kinds.ts'
import { useProviderIdentities } from '../../connections/provider-status.ts'
import { ComposerMenu, type MenuControl } from '../footer/compose-menu.tsx'
import type { ComposeCore } from '../core/use-compose-core.ts'
import type { ComposePerson } from './person.ts'
import { FIELD_LABEL, FIELD_ROW } from './window-frame.tsx'

const LINKEDIN = 'LinkedIn'
const CHOOSE_ACCOUNT = 'Choose an account'
const NOTE = 'ml-auto pl-4 text-xs text-ink-3'
const ChevronGlyph = SEMANTIC_ICONS['navigation.expand']

function linkedInReasonOf(core: ComposeCore, person: ComposePerson | null): string | null {
  if (!core.linkedInAvailable) return 'zenqo extension not installed'
  return person?.contactId || core.linkedInRecipient ? null : 'Pick a contact first'
}

function useComposeFrom(core: ComposeCore, person: ComposePerson | null, locked: boolean) {
  const { connections, isLinkedIn, selectedAccountId } = core
  const account = connections.find(({ id }) => id === selectedAccountId)
  const isAccountGone = connections.length > 0 && selectedAccountId !== null && !account
  // It stays true: a row that went with the choice would take the focus out of the window.
  const [needsChoice, setNeedsChoice] = useState(isAccountGone)
  if (isAccountGone && !needsChoice) setNeedsChoice(true)
  const accountLabel = isAccountGone ? CHOOSE_ACCOUNT : (account?.email ?? '')
  const signIn = useProviderIdentities().filter(({ accountState }) => accountState === 'needs_sign_in')
  const linkedInReason = linkedInReasonOf(core, person)
  const linkedInOff = linkedInReason !== null || (locked && !isLinkedIn)
  return {
    hasChoice:
      needsChoice ||
      connections.length + signIn.length >= 2 ||
      (connections.length > 0 && (isLinkedIn || !linkedInOff)),
    label: isLinkedIn ? LINKEDIN : accountLabel,
    emailOff: locked && isLinkedIn,
    linkedInOff,
    linkedInReason,
    signIn,
  }
}

interface ComposeFromProps extends MenuControl {
  core: ComposeCore
  person: ComposePerson | null
  /** The assistant's drafts keep their channel. */
  locked: boolean
}

/** Chooses the account or LinkedIn. Without a choice there is no row. */
export function ComposeFrom({ core, person, locked, ...control }: ComposeFromProps) {
  const from = useComposeFrom(core, person, locked)
  if (!from.hasChoice) return null

  function choose(value: string) {
    if (value !== LINKEDIN) core.setSelectedAccountId(value)
    core.setChannel(value === LINKEDIN ? 'linkedin' : 'email')
  }

  const trigger = (
    <button
      type="button"
      aria-label={`From ${from.label}`}
      className={cn(FIELD_ROW, 'outline-hidden focus-visible:bg-tab-pill')}
    >
      <span className={FIELD_LABEL}>From</span>
      <span className="truncate">{from.label}</span>
      <ChevronGlyph size={14} className="shrink-0 text-ink-4" />
    </button>
  )
  return (
    <ComposerMenu
      name="from"
      label="From"
      trigger={trigger}
      side="bottom"
      sideOffset={-2}
      alignOffset={36}
      className="min-w-80"
      {...control}
    >
      <DropdownMenuRadioGroup value={core.isLinkedIn ? LINKEDIN : core.selectedAccountId} onValueChange={choose}>
        {core.connections.map(({ id, provider, email, isDefault }) => (
          <DropdownMenuRadioItem key={id} value={id} disabled={from.emailOff}>
            <ConnectionTile kind={provider} size="inline" />
            {email}
            {isDefault && (
              <Badge showDot={false} className="ml-auto">
                Default
              </Badge>
            )}
          </DropdownMenuRadioItem>
        ))}
        {from.signIn.map(identity => (
          <DropdownMenuItem
            key={identity.connectionId}
            inset
            className="text-ink-3"
            onSelect={() => void signInAgain(identity)}
          >
            <ConnectionTile kind={mailKind(identity.provider)} size="inline" className="opacity-60" />
            {identity.email}
            <span className={NOTE}>Sign in again</span>
          </DropdownMenuItem>
        ))}
        <DropdownMenuRadioItem value={LINKEDIN} disabled={from.linkedInOff}>
          <ConnectionTile kind="linkedin" size="inline" />
          {LINKEDIN}
          {from.linkedInReason && <span className={NOTE}>{from.linkedInReason}</span>}
        </DropdownMenuRadioItem>
      </DropdownMenuRadioGroup>
    </ComposerMenu>
  )
}
