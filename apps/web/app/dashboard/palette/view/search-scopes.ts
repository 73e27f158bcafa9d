export type SearchScope = (typeof SEARCH_SCOPES)[number]['id']

/** What a search can be narrowed to. */
export const SEARCH_SCOPES = [
  { id: 'all', label: 'All' },
  { id: 'people', label: 'People' },
  { id: 'companies', label: 'Companies' },
  { id: 'groups', label: 'Groups' },
  { id: 'inbox', label: 'Inbox' },
  { id: 'feed', label: 'Feed' },
  { id: 'notes', label: 'Notes' },
  { id: 'actions', label: 'Actions' },
] as const

const PROVIDERS: Readonly<Record<Exclude<SearchScope, 'all'>, readonly string[]>> = {
  people: ['people'],
  companies: ['companies'],
  groups: ['groups'],
  inbox: ['threads'],
  feed: ['feed'],
  notes: ['notes'],
  actions: ['actions', 'navigate', 'system', 'ask-qiro'],
}

export const isInScope = (providerId: string, scope: SearchScope): boolean =>
  scope === 'all' || PROVIDERS[scope].includes(providerId)
