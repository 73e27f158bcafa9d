import type { ProviderIdentity } from '@zenqo/contracts/settings/provider-status.ts'
import { Badge } from '@zenqo/ui/buttons/badge.tsx'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { IconButton } from '@zenqo/ui/buttons/icon-button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
} from '@zenqo/ui/layers/dropdown-menu.tsx'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useLiveNowMs } from '@zenqo/ui/time/live-now.ts'
import { RowBody } from '../../pieces/settings-rows.tsx'
import { ConnectionTile } from '../connection-tile.tsx'
import { mailKind } from '../kinds.ts'
import { accountStatusLine } from './account-actions.ts'

const MoreGlyph = SEMANTIC_ICONS['action.more']
const COPY = {
  isDefault: 'Default',
  signIn: 'Sign in again',
  options: (email: string) => `Options for ${email}`,
  makeDefault: 'Make default',
  remove: 'Remove account',
}

export interface AccountRowProps {
  account: ProviderIdentity
  index: number
  onSignIn(): void
  onMakeDefault(): void
  onRemove(): void
}

export function AccountRow({ account, index, onSignIn, onMakeDefault, onRemove }: AccountRowProps) {
  const now = useLiveNowMs()
  const needsSignIn = account.accountState === 'needs_sign_in'
  return (
    <li className="flex min-h-15 items-center gap-3 pl-4">
      <ConnectionTile kind={mailKind(account.provider)} attention={needsSignIn} />
      <RowBody index={index}>
        <div className="min-w-0 flex-1 py-2.5">
          <div className="flex items-center gap-2">
            <span title={account.email} className="type-row-dense truncate text-ink-1">
              {account.email}
            </span>
            {account.isDefault && (
              <Badge showDot={false} className="-my-1 h-5 px-2 py-0 text-2xs">
                {COPY.isDefault}
              </Badge>
            )}
          </div>
          <p className={cn('type-caption mt-0.5', needsSignIn ? 'text-warning' : 'text-ink-3')}>
            {accountStatusLine(account, now)}
          </p>
        </div>
        {needsSignIn && (
          <Button variant="secondary" size="sm" onClick={onSignIn}>
            {COPY.signIn}
          </Button>
        )}
        <DropdownMenu>
          <DropdownMenuTrigger asChild>
            <IconButton aria-label={COPY.options(account.email)} className="mr-2 size-9">
              <MoreGlyph />
            </IconButton>
          </DropdownMenuTrigger>
          <DropdownMenuContent align="end">
            {account.sendable && !account.isDefault && (
              <DropdownMenuItem onSelect={onMakeDefault}>{COPY.makeDefault}</DropdownMenuItem>
            )}
            <DropdownMenuItem className="text-danger" onSelect={onRemove}>
              {COPY.remove}
            </DropdownMenuItem>
          </DropdownMenuContent>
        </DropdownMenu>
      </RowBody>
    </li>
  )
}
