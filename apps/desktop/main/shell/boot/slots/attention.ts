import type { DesktopAttention } from '@zenqo/contracts/desktop/connections-attention.ts'
import type { Stop } from '@zenqo/contracts/time.ts'

// Where the page's word on the user's connections is kept for the menu bar. Without it no word is taken.

export interface DesktopAttentionStore {
  get(): DesktopAttention | null
  /** False unless the value is a summary for this owner. */
  publish(value: unknown, ownerUserId: string | null): boolean
  clear(): void
  subscribe(listener: () => void): Stop
}

export const createDesktopAttentionStore = (): DesktopAttentionStore => ({
  get: () => null,
  publish: () => false,
  clear() {},
  subscribe: () => () => {},
})
