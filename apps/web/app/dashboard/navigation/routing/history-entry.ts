import { z } from 'zod'
import type { Location } from '../location.ts'

/** What the window's history keeps of a place that the dashboard was at. */
export type HistoryEntry = z.infer<typeof HistoryEntry>
const HistoryEntry = z.object({
  /** Tells the dashboard's entries from others; an older release wrote the second one. */
  marker: z.enum(['zenqo.local-route.v1', 'zenqo.desktop-route.v1']).transform(() => 'zenqo.local-route.v1' as const),
  /** Unique for each entry. */
  key: z.string(),
  /** How many steps lie before it. */
  index: z.int().min(0),
  path: z.string(),
  search: z.string(),
  hash: z.string().catch(''),
  /** The user asked for a section, and came back to the page that they had left there. */
  restored: z.boolean().exactOptional(),
})

export const createHistoryEntry = ({ path, search, hash }: Location, index: number): HistoryEntry => ({
  marker: 'zenqo.local-route.v1',
  key: `route-${crypto.randomUUID()}`,
  index,
  path,
  search,
  hash,
})

/** Null for the state of an entry that is not the dashboard's. */
export const readHistoryEntry = (state: unknown): HistoryEntry | null => HistoryEntry.safeParse(state).data ?? null
