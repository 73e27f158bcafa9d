/**
 * Ties each filter of the feed to the stored event types that it reads. Both the `FeedFilter` type
 * and the list behind 'all' derive from this map, so a type added to a group is read under 'all'
 * as well.
 */
const FEED_FILTER_MAP = {
  career: ['job_change', 'promotion', 'role_change'],
  profile: ['headline_change', 'bio_change'],
  life: ['location_change', 'education_change'],
  company: ['company_funding', 'company_headcount_change'],
}
const ALL_FEED_TYPES = [...Object.values(FEED_FILTER_MAP).flat(), 'system_message']

export type FeedFilter = 'all' | keyof typeof FEED_FILTER_MAP

export const FILTER_OPTIONS: readonly { key: FeedFilter; label: string }[] = [
  { key: 'all', label: 'All' },
  { key: 'career', label: 'Career changes' },
  { key: 'profile', label: 'Profile updates' },
  { key: 'life', label: 'Life changes' },
  { key: 'company', label: 'Company signals' },
]

/**
 * Checks the options and not the map, so 'all' passes and an inherited name such as 'toString'
 * doesn't.
 */
export const isFeedFilter = (value: unknown): value is FeedFilter => FILTER_OPTIONS.some(({ key }) => key === value)

/** The stored event types that a filter reads; an event may render as another kind. */
export const typesFor = (filter: FeedFilter): readonly string[] =>
  filter === 'all' ? ALL_FEED_TYPES : FEED_FILTER_MAP[filter]
