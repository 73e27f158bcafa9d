import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useGroupCounts } from '../use-group-counts.ts'
import { getGroup, type GroupDirectoryItem, toDirectoryItem } from './directory-queries.ts'

export interface Group extends GroupDirectoryItem {
  /** Null while unknown. */
  memberCount: number | null
}

export function useGroup(id: string | null) {
  const read = useRows(scope => (id ? getGroup(id, scope) : null), {
    acquisitions: idAcquisitions('contact_lists', [id]),
    transform: rows => rows.map(toDirectoryItem),
  })
  const { counts, ...counting } = useGroupCounts(id ? [id] : [])
  const [item] = read.data
  const group: Group | null = item ? { ...item, memberCount: counts.get(item.id) ?? null } : null
  return {
    group,
    isLoading: read.isLoading,
    error: read.error ?? counting.error,
    retry: () => Promise.all([read.refetch(), counting.retry()]),
  }
}
