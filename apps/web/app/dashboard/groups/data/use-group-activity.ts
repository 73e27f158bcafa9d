import {
  idAcquisitions,
  relatedAcquisitions,
  tableAcquisitions,
} from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useQueryAcquisitions } from '@zenqo/hooks/live-read/use-query-acquisitions.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useStableTimestamp } from '../../lists/stable-timestamp.ts'
import { type ActivityPage, listGroupActivity } from './activity-queries.ts'

const NO_ACTIVITY: ActivityPage = { items: [], total: 0 }

export function useGroupActivity(groupId: string, limit: number, offset: number) {
  const now = new Date(useStableTimestamp()).toISOString()
  const read = useRows(scope => listGroupActivity(groupId, limit, now, scope, offset), {
    acquisitions: [
      ...tableAcquisitions('feed_events'),
      ...relatedAcquisitions('contact_list_members', 'list_id', [groupId]),
    ],
    window: { key: JSON.stringify(['group-activity', groupId]), offset },
    isEmpty: ([page]) => !page?.total,
  })
  const { items: events, total } = read.data[0] ?? NO_ACTIVITY
  const contactIds = events.map(event => event.contact_id)
  const contacts = useQueryAcquisitions(idAcquisitions('contacts', contactIds))
  return {
    events,
    total,
    offset: read.windowOffset ?? offset,
    isLoading: read.isLoading,
    error: read.error ?? contacts.error,
    retry() {
      contacts.retry()
      return read.refetch()
    },
  }
}
