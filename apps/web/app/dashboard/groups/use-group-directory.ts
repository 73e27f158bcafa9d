import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { useIdentityDirectory } from '@zenqo/hooks/records/use-identity-directory.ts'
import { listGroupDirectory, toDirectoryItem } from './data/directory-queries.ts'

/** Every group of the user, in group order. */
export function useGroupDirectory() {
  const directory = useIdentityDirectory('contact_lists')
  const read = useRows(listGroupDirectory, { transform: rows => rows.map(toDirectoryItem) })
  return {
    items: read.data,
    isLoading: read.isLoading,
    isAcquiring: directory.loading,
    error: read.error ?? directory.error,
    retry() {
      directory.retry()
      return read.refetch()
    },
  }
}
