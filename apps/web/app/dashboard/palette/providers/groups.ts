import { num, str } from '@zenqo/local-db/display/read-fields.ts'
import { groupHref } from '../../navigation/addresses.ts'
import type { Match } from '../../search/best-matches.ts'
import { searchedGroups } from '../../search/searched-tables.ts'
import { createEntityProvider } from './entity-provider.ts'

const MAX_WEIGHED = 18
const MAX_SHOWN = 6
const COPY = { noName: '(untitled group)', members: (count: number) => `${count} member${count === 1 ? '' : 's'}` }

const nameOf = ({ row }: Match) => str(row, 'name') ?? ''

export const groupsProvider = createEntityProvider({
  id: 'groups',
  label: 'Groups',
  priority: 65,
  searched: searchedGroups,
  // There are few groups, and they stand by name.
  limit: Infinity,
  narrow: matches =>
    matches
      .toSorted((a, b) => nameOf(a).localeCompare(nameOf(b)))
      .slice(0, MAX_WEIGHED)
      .toSorted((a, b) => b.score - a.score)
      .slice(0, MAX_SHOWN),
  toItem: row => ({
    title: str(row, 'name')?.trim() || COPY.noName,
    subtitle: COPY.members(num(row, 'members') ?? 0),
    icon: 'Users01',
    intent: { kind: 'navigate', to: groupHref(String(row['id'])) },
  }),
})
