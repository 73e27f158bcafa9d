import type { SettingsMail } from '@zenqo/contracts/settings/connections.ts'
import type { ProviderIdentity } from '@zenqo/contracts/settings/provider-status.ts'
import { systemTime } from '@zenqo/contracts/time.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { useSyncExternalStore } from 'react'
import { CONNECTION_NAMES, mailKind } from './kinds.ts'
import { createProviderStatusOwner, EMPTY_IDENTITIES } from './mail/provider-status-owner.ts'
import { isMailBroken, isMailSyncing } from './store/attention.ts'

const providerStatusOwner = createProviderStatusOwner(systemTime)

/** The user's mail accounts, kept fresh while the caller is shown. Empty until the first response. */
export function useProviderIdentities(): readonly ProviderIdentity[] {
  useLifetimeEffect(providerStatusOwner.hold, [])
  return useSyncExternalStore(providerStatusOwner.subscribe, providerStatusOwner.getSnapshot)
}

/** The accounts as the connections list them, so that a page doesn't grow when the first response comes. */
export function listMailAccounts(identities: readonly ProviderIdentity[], mail: readonly SettingsMail[] = []) {
  if (identities !== EMPTY_IDENTITIES) return identities
  return mail.map((row): ProviderIdentity => ({ ...row, accountState: accountState(row) }))
}

function accountState(row: SettingsMail): ProviderIdentity['accountState'] {
  if (isMailBroken(row)) return 'needs_sign_in'
  return isMailSyncing(row) ? 'syncing' : 'connected'
}

export const reloadProviderStatus = providerStatusOwner.reload

export const providerName = ({ provider }: Pick<ProviderIdentity, 'provider'>) => CONNECTION_NAMES[mailKind(provider)]
