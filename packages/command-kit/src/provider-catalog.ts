import type { CommandMode, CommandProvider } from './command.ts'

export const COMMAND_PROVIDER_MANIFEST_VERSION = 1

/** Whether something can be used in this page, and in the search of the phone's application. */
export interface HostAvailability {
  web: 'available'
  native: 'available' | 'unsupported'
  /** Why it can't be used there. */
  nativeReason?: string
}
/** What a provider reads and what its rows do, for other hosts of the commands. */
export interface ProviderCapability {
  hosts: HostAvailability
  data: readonly { kind: string; source: string; hosts: HostAvailability }[]
  intents: readonly { kind: string; portability: 'portable' | 'web-only'; hosts: HostAvailability }[]
}
/** What a list of providers says of each. */
type Described = Pick<CommandProvider, 'id' | 'label' | 'priority' | 'modes'>

export interface ProviderBinding<Provider extends Described> {
  provider: Provider
  capability: ProviderCapability
}
export interface CommandProviderManifest {
  version: typeof COMMAND_PROVIDER_MANIFEST_VERSION
  providers: ({ providerId: string; label: string; priority: number; modes: CommandMode[] } & ProviderCapability)[]
}

export const createCommandProviderCatalog = <Provider extends Described>(
  bindings: readonly ProviderBinding<Provider>[],
): { providers: Provider[]; manifest: CommandProviderManifest } => ({
  providers: bindings.map(({ provider }) => provider),
  manifest: {
    version: COMMAND_PROVIDER_MANIFEST_VERSION,
    providers: bindings.map(({ provider: { id, label, priority, modes }, capability }) => ({
      providerId: id,
      label,
      priority,
      modes: [...modes],
      ...capability,
    })),
  },
})
