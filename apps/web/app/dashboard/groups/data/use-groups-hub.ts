import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useQueryAcquisitions } from '@zenqo/hooks/live-read/use-query-acquisitions.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useIdentityDirectory } from '@zenqo/hooks/records/use-identity-directory.ts'
import { directoryCoverageFromRows } from '@zenqo/local-db/replication/slices/coverage.ts'
import { parseDbTimestamp } from '@zenqo/ui/time/parse-db-timestamp.ts'
import { toDirectoryItem } from './directory-queries.ts'
import { groupsHubSnapshot, HUB_PAGE_SIZE, type HubKind, type HubSnapshot } from './hub-queries.ts'
import { completeMemberships, isCompleteAndFresh, missingMemberships } from './membership-coverage.ts'

export type GroupHubItem = ReturnType<typeof readHub>['items'][number]

/** Figures are null until the mirror holds every row that they count. */
export function readHub({ items: rows, total, ...coverage }: HubSnapshot) {
  const ids = rows.map(({ id }) => id)
  const complete = completeMemberships(ids, coverage.membership_coverage)
  const hasPeople = isCompleteAndFresh(directoryCoverageFromRows('contacts', coverage.people_coverage))
  return {
    total,
    hasAllGroups: directoryCoverageFromRows('contact_lists', coverage.group_coverage).kind === 'complete',
    missing: [
      ...missingMemberships(ids, coverage.membership_coverage),
      ...idAcquisitions('contacts', hasPeople ? [] : rows.flatMap(row => row.face_contact_ids)),
    ],
    items: rows.map(row => {
      const knowsPeople = hasPeople && complete.has(row.id)
      return {
        ...toDirectoryItem(row),
        faces: row.faces,
        memberCount: complete.has(row.id) ? row.member_count : null,
        displayablePeopleCount: knowsPeople ? row.displayable_people_count : null,
        lastTouchAt: knowsPeople ? parseDbTimestamp(row.last_touch_ts) : null,
      }
    }),
  }
}

const NO_HUB = readHub({ items: [], total: 0, group_coverage: [], people_coverage: [], membership_coverage: [] })

/** One page of groups with their faces and figures. */
export function useGroupsHub(search = '', limit = HUB_PAGE_SIZE, offset = 0, kind: HubKind = 'all') {
  const directory = useIdentityDirectory('contact_lists')
  const read = useRows(scope => groupsHubSnapshot(scope, { search, limit, offset, kind }), {
    window: { key: JSON.stringify(['groups', search, limit, kind]), offset },
    transform: rows => rows.map(readHub),
  })
  const { items, total, hasAllGroups, missing } = read.data[0] ?? NO_HUB
  const acquiring = useQueryAcquisitions(missing)
  return {
    items,
    total,
    offset: read.windowOffset ?? offset,
    isLoading: read.isLoading || (items.length === 0 && directory.loading && !hasAllGroups),
    isAcquiring: directory.loading || acquiring.isLoading,
    error: read.error ?? directory.error ?? acquiring.error,
    retry() {
      directory.retry()
      acquiring.retry()
      return read.refetch()
    },
  }
}
