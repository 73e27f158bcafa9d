/** Text under keys. A key that was never set, or was removed, reads as null; the empty text is a value of its own. */
export interface KeyValueStore {
  get(key: string): Promise<string | null>
  set(key: string, value: string): Promise<void>
  remove(key: string): Promise<void>
}

export function createMemoryStore(): KeyValueStore {
  const values = new Map<string, string>()
  return {
    get: async key => values.get(key) ?? null,
    set: async (key, value) => void values.set(key, value),
    remove: async key => void values.delete(key),
  }
}
