import type { ProviderIdentity } from '@zenqo/contracts/settings/provider-status.ts'
import { useMemo } from 'react'
import { useProviderIdentities } from '../connections/provider-status.ts'

/** An account that mail can be sent from. */
export interface MailConnection {
  id: string
  provider: 'gmail' | 'outlook'
  email: string
  isDefault: boolean
}

export function providerKindOf(raw: string): MailConnection['provider'] | null {
  if (raw === 'google' || raw === 'gmail') return 'gmail'
  return raw === 'microsoft' || raw === 'outlook' ? 'outlook' : null
}

export const projectMailConnections = (identities: readonly ProviderIdentity[]): MailConnection[] =>
  identities.flatMap(({ connectionId, provider, email, isDefault, sendable }) => {
    const kind = providerKindOf(provider)
    return sendable && kind ? { id: connectionId, provider: kind, email, isDefault } : []
  })

export const defaultMailConnection = (connections: readonly MailConnection[]): MailConnection | null =>
  connections.find(({ isDefault }) => isDefault) ?? connections[0] ?? null

export function useMailConnections(): readonly MailConnection[] {
  const identities = useProviderIdentities()
  return useMemo(() => projectMailConnections(identities), [identities])
}

export const useDefaultMailConnection = () => defaultMailConnection(useMailConnections())
