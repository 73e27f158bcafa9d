export type KeyValueStore = Pick<Storage, 'length' | 'key' | 'getItem' | 'setItem' | 'removeItem'>

/** Null where the page may not use that storage. */
export function storeOf(name: 'localStorage' | 'sessionStorage'): KeyValueStore | null {
  try {
    return globalThis[name] ?? null
  } catch {
    return null
  }
}

/** Returns undefined when the storage is missing, full or refuses access. The chat goes on without it. */
export function tryStorage<Value>(
  store: KeyValueStore | null,
  work: (store: KeyValueStore) => Value,
): Value | undefined {
  try {
    return store ? work(store) : undefined
  } catch {
    return undefined
  }
}

export function keysWithPrefix(store: KeyValueStore, prefix: string): string[] {
  return Array.from({ length: store.length }, (_, index) => store.key(index) ?? '').filter(key =>
    key.startsWith(prefix),
  )
}
