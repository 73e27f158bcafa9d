interface Cache<Key, Value> {
  get(key: Key): Value | undefined
  set(key: Key, value: Value): unknown
}

/** The cache's value for the key, computed and stored on first use. */
export function cached<Key, Value>(cache: Cache<Key, Value>, key: NoInfer<Key>, compute: () => NoInfer<Value>): Value {
  let value = cache.get(key)
  if (value === undefined) cache.set(key, (value = compute()))
  return value
}
