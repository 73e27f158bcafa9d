import { type FlatFolder, FOLDERS, isFlatFolder } from '../folders/folders.ts'
import { type ResolvedSplit, stripTabs } from '../tabs/split-catalog.ts'

/** What the inbox shows: a split, all mail or a folder. */
export type InboxView = `split:${string}` | FlatFolder

const DEFAULT_VIEW: InboxView = 'split:important'
/** The slugs of older links. */
const RENAMED_SLUGS = new Map([
  ['focused', 'important'],
  ['needs-you', 'needs_you'],
])
const STORED_FOLDERS = ['sent', 'drafts', 'archive', 'trash', 'spam'] as const

type Splits = readonly ResolvedSplit[]

export const normalizeSplitSlug = (slug: string) => RENAMED_SLUGS.get(slug) ?? slug

export const splitSlugView = (slug: string): InboxView => (slug === 'all' ? 'all' : `split:${slug}`)

/** Undefined for a folder. */
export const splitOfView = (splits: Splits, view: string) => splits.find(({ slug }) => splitSlugView(slug) === view)

export function firstTabView(splits: Splits): InboxView {
  const [first] = stripTabs(splits)
  return first ? splitSlugView(first.slug) : DEFAULT_VIEW
}

/** Null for a slug that names no split. */
export function linkedSplitView(splits: Splits, slug: string | null): InboxView | null {
  const view = splitSlugView(normalizeSplitSlug(slug ?? ''))
  return splitOfView(splits, view) ? view : null
}

/** The view in which a link opens mail of this stored folder. */
export function viewOfFolder(splits: Splits, folder: string | null): InboxView {
  const inboxView = splitOfView(splits, DEFAULT_VIEW)?.enabled ? DEFAULT_VIEW : firstTabView(splits)
  return STORED_FOLDERS.find(name => name === folder) ?? inboxView
}

/** Null for a saved value that names no view. */
export function restoredView(splits: Splits, saved: unknown): InboxView | null {
  if (typeof saved !== 'string') return null
  if (isFlatFolder(saved)) return saved
  return saved.startsWith('split:') ? linkedSplitView(splits, saved.slice('split:'.length)) : null
}

/** Whether the view is a split that has no tab. */
export const isHiddenSplit = (splits: Splits, view: InboxView) =>
  !isFlatFolder(view) && !splitOfView(splits, view)?.enabled

export const viewTitle = (splits: Splits, view: InboxView): string =>
  isFlatFolder(view) ? FOLDERS[view].title : (splitOfView(splits, view)?.name ?? '')
