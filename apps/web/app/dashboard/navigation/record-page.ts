import { UUID } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { notFound } from './route-control.ts'
import { useParam } from './router.ts'

// For the page of one person, company or group.

/** The id in the page's address. With anything else there, the page is not found. */
export function useRecordId(): string {
  const id = useParam('id')
  return UUID.test(id) ? id : notFound()
}

/** Ends a page whose record isn't there. One that couldn't be read may well exist: that is a failure, to be tried again. */
export function expectRecord(record: unknown, { isLoading, error }: { isLoading: boolean; error: Error | null }): void {
  if (record || isLoading) return
  if (error) throw error
  notFound()
}
