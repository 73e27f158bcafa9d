import { useState } from 'react'

/** The value that first came with this key: what views build again at each render stays the same for effects. */
export function useStable<T>(key: string, value: T): T {
  const [kept, keep] = useState({ key, value })
  if (kept.key === key) return kept.value
  keep({ key, value })
  return value
}
