import { DesktopAttention } from '@zenqo/contracts/desktop/connections-attention.ts'
import type { Stop } from '@zenqo/contracts/time.ts'

/** Keeps the page's last summary of the user's connections, for the menu bar. */
export interface DesktopAttentionStore {
  get(): DesktopAttention | null
  /** False unless the value is a summary for this owner. */
  publish(value: unknown, ownerUserId: string | null): boolean
  /** The page has closed, and would have been the one to say when its syncs end. */
  endSync(): void
  clear(): void
  subscribe(listener: () => void): Stop
}

export function createDesktopAttentionStore(): DesktopAttentionStore {
  let held: DesktopAttention | null = null
  const listeners = new Set<{ changed: () => void }>()
  const hold = (summary: DesktopAttention | null) => {
    held = summary
    for (const listener of listeners) listener.changed()
  }

  return {
    get: () => held,
    publish(value, ownerUserId) {
      const summary = DesktopAttention.safeParse(value).data
      if (!summary || summary.userId !== ownerUserId) return false
      hold(summary)
      return true
    },
    endSync() {
      if (held?.syncing) hold({ ...held, syncing: false })
    },
    clear: () => hold(null),
    subscribe(changed) {
      const listener = { changed }
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}
