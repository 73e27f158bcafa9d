import { SYSTEM_SPLITS } from '@zenqo/contracts/inbox/system-splits.ts'
import { labels } from '@zenqo/local-db/display/read-fields.ts'
import { columnsOf, type SelectedRow } from '@zenqo/local-db/schema/sql.ts'
import { inboxSplits } from '@zenqo/local-db/schema/tables/mail/inbox-splits.ts'

export const STORED_SPLIT_COLUMNS = columnsOf(inboxSplits, [
  'id',
  'slug',
  'kind',
  'position',
  'enabled',
  'sender_domains',
  'sender_emails',
  'revision',
])
export type StoredSplit = SelectedRow<typeof STORED_SPLIT_COLUMNS>

const BUILT_IN = [
  ...SYSTEM_SPLITS.map((split, position) => ({ ...split, position })),
  // It has a view, but is never a tab and never saved.
  { slug: 'all', category: 'all', name: 'All mail', description: '', defaultEnabled: false, position: 1000 } as const,
]

/** A built-in split with the user's choices. */
export interface ResolvedSplit {
  /** Null, like `revision`, while the split has never been saved. */
  id: string | null
  revision: number | null
  kind: 'system'
  slug: (typeof BUILT_IN)[number]['slug']
  category: ResolvedSplit['slug']
  name: string
  description: string
  position: number
  /** Whether it is a tab. */
  enabled: boolean
  senderDomains: readonly string[]
  senderEmails: readonly string[]
}

export type TabSplit = ResolvedSplit & { slug: Exclude<ResolvedSplit['slug'], 'all'> }

const byPosition = (a: ResolvedSplit, b: ResolvedSplit) => a.position - b.position || a.slug.localeCompare(b.slug)

/** The whole catalogue, in the user's order. */
export function resolveSplits(rows: readonly StoredSplit[]): ResolvedSplit[] {
  return BUILT_IN.map(({ defaultEnabled, ...split }): ResolvedSplit => {
    const row = rows.find(({ kind, slug }) => kind === 'system' && slug === split.slug)
    return {
      ...split,
      kind: 'system',
      id: row?.id ?? null,
      revision: row?.revision ?? null,
      position: row?.position ?? split.position,
      enabled: row?.enabled ?? defaultEnabled,
      senderDomains: row ? labels(row, 'sender_domains') : [],
      senderEmails: row ? labels(row, 'sender_emails') : [],
    }
  }).sort(byPosition)
}

/** The splits that can be tabs, in built-in order. */
export const tabCatalog = (splits: readonly ResolvedSplit[]): TabSplit[] =>
  SYSTEM_SPLITS.flatMap(({ slug }) => splits.filter((split): split is TabSplit => split.slug === slug))

export const stripTabs = (splits: readonly ResolvedSplit[]) =>
  tabCatalog(splits)
    .filter(({ enabled }) => enabled)
    .sort(byPosition)

export const addableTabs = (splits: readonly ResolvedSplit[]) => tabCatalog(splits).filter(({ enabled }) => !enabled)
