import type { z } from 'zod'
import type { inboxPresetCategory } from '../operations/inbox.ts'

export interface SystemSplit {
  slug: z.infer<typeof inboxPresetCategory>
  category: z.infer<typeof inboxPresetCategory>
  name: string
  description: string
  /** Whether the tab shows while the user has chosen nothing. */
  defaultEnabled: boolean
}

const split = (slug: SystemSplit['slug'], name: string, description: string, defaultEnabled: boolean): SystemSplit => ({
  slug,
  category: slug,
  name,
  description,
  defaultEnabled,
})

/** The inbox's built-in tabs, in their order. */
export const SYSTEM_SPLITS: readonly SystemSplit[] = [
  split('needs_you', 'Needs you', 'Replies, payments and answers you owe', true),
  split('important', 'Important', 'People, and anything worth a look', true),
  split('calendar', 'Calendar', 'Invitations and changes', true),
  split('other', 'Other', 'Receipts, codes and everything automated', true),
  split('waiting', 'Waiting', 'Replies other people owe you', false),
  split('news', 'News', 'Newsletters you read', false),
  split('team', 'Team', 'Everyone at your company', false),
  split('vip', 'VIP', 'The people you choose', false),
]
