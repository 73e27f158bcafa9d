import { z } from 'zod'
import type { Location } from '../location.ts'

const HISTORY_MARKER = 'zenqo.local-route.v1'

/** What the window's history keeps of a place that the dashboard was at. */
export type HistoryEntry = z.infer<typeof HistoryEntry>
const HistoryEntry = z.object({
  /** Distinguishes the dashboard's entries from others; an older release wrote the second one. */
  marker: z.enum([HISTORY_MARKER, 'zenqo.desktop-route.v1']).transform((): typeof HISTORY_MARKER => HISTORY_MARKER),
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

export const createLocalHistoryEntry = ({ path, search, hash }: Location, index: number): HistoryEntry => ({
  marker: HISTORY_MARKER,
  key: `route-${crypto.randomUUID()}`,
  index,
  path,
  search,
  hash,
})

/** Null for the state of an entry that is not the dashboard's. */
export const readLocalHistoryEntry = (state: unknown): HistoryEntry | null => HistoryEntry.safeParse(state).data ?? null
