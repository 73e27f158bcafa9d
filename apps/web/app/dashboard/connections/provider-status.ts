import type { ProviderIdentity } from '@zenqo/contracts/settings/provider-status.ts'
import { systemTime } from '@zenqo/contracts/time.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { useSyncExternalStore } from 'react'
import { CONNECTION_NAMES, mailKind } from './kinds.ts'
import { createProviderStatusOwner } from './mail/provider-status-owner.ts'

const providerStatusOwner = createProviderStatusOwner(systemTime)

/** The user's mail accounts, kept fresh while the caller is shown. Empty until the first response. */
export function useProviderIdentities(): readonly ProviderIdentity[] {
  useLifetimeEffect(providerStatusOwner.hold, [])
  return useSyncExternalStore(providerStatusOwner.subscribe, providerStatusOwner.getSnapshot)
}

export const reloadProviderStatus = providerStatusOwner.reload

export const providerName = ({ provider }: Pick<ProviderIdentity, 'provider'>) => CONNECTION_NAMES[mailKind(provider)]
