/** The providers that the palette asks. `subscribe` and `getSnapshot` are those of an external store of React. */
export interface CommandRegistry<Provider extends { id: string }> {
  /** Returns the way to take the provider out again. Throws when its id is taken. */
  register(provider: Provider): () => void
  subscribe(listener: () => void): () => void
  /** In the order of registration; the same list until that changes. */
  getSnapshot(): readonly Provider[]
  clear(): void
  ids(): string[]
}

export function createCommandRegistry<Provider extends { id: string }>(): CommandRegistry<Provider> {
  let providers: readonly Provider[] = []
  const listeners = new Set<{ changed: () => void }>()
  const change = (next: readonly Provider[]) => {
    providers = next
    for (const { changed } of listeners) changed()
  }

  return {
    register(provider) {
      const { id } = provider
      if (providers.some(known => known.id === id)) {
        throw new Error(
          `[@zenqo/command-kit] duplicate provider id: "${id}". Each provider must have a globally unique id. ` +
            'If you intend to replace a provider, unregister it first.',
        )
      }
      change([...providers, provider])
      return () => {
        if (providers.includes(provider)) change(providers.filter(known => known !== provider))
      }
    },
    subscribe(changed) {
      const listener = { changed }
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    getSnapshot: () => providers,
    clear: () => change([]),
    ids: () => providers.map(({ id }) => id),
  }
}
