import { idAcquisitions, relatedAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { mailboxMessageDisplay } from '@zenqo/local-db/display/mail.ts'
import { contactMailboxSql } from './contact-mail-queries.ts'
import { useContactMailboxSearch } from './use-contact-mailbox-search.ts'

/** The mail exchanged with a contact, newest first: what the mirror holds at once, then what the server names. */
export function useContactMailbox(contactId: string | null, limit: number) {
  const search = useContactMailboxSearch(contactId, limit)
  const read = useRows(scope => (contactId ? contactMailboxSql(scope, contactId, limit) : null), {
    acquisitions: [
      ...relatedAcquisitions('contact_touches', 'contact_id', [contactId]),
      ...idAcquisitions('mailbox_messages', search.data?.ids ?? []),
    ],
    transform: rows => rows.map(mailboxMessageDisplay).filter(message => message !== null),
  })
  const error = read.error ?? search.error
  return {
    ...read,
    error,
    isLoading: read.isLoading || (read.data.length === 0 && search.isLoading),
    complete: search.isSuccess && !search.isFetching && !read.isLoading && !read.isAcquiring && !error,
    async refetch() {
      await search.refetch()
      await read.refetch()
    },
  }
}
