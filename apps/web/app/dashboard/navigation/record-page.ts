import { UUID } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { notFound } from './route-control.ts'
import { useParam } from './router.ts'

/** The id in the address of a person's, a company's or a group's page. With anything else there, the page is not found. */
export function useRecordId(): string {
  const id = useParam('id')
  return UUID.test(id) ? id : notFound()
}
