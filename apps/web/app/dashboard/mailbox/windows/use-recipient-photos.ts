import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { recipients } from '@zenqo/local-db/display/mail.ts'
import { useMemo } from 'react'
import { type ListRow, recipientPhotosSql } from './folder-queries.ts'

const firstAddress = (row: ListRow) => recipients(row, 'to_recipients')[0]?.email.toLowerCase()
/** The known photos stay while those of other rows are read. */
const SAME_LIST = { key: 'photos', offset: 0 }

/** Maps the user's own mails with the photo of their first recipient. The rows don't wait for the photos. */
export function useWithRecipientPhotos<Row extends ListRow, Item>(
  rows: readonly Row[],
  toItem: (row: Row, photoUrl: string | null) => Item,
): readonly Item[] {
  const emails = useMemo(() => [...new Set(rows.flatMap(row => firstAddress(row) ?? []))].sort(), [rows])
  const { data } = useRows(scope => (emails.length > 0 ? recipientPhotosSql(emails, scope) : null), {
    window: SAME_LIST,
  })
  return useMemo(() => {
    const photos = new Map(data.flatMap(contact => contact.emails.map(email => [email, contact.photo_url])))
    return rows.map(row => toItem(row, photos.get(firstAddress(row) ?? '') ?? null))
  }, [rows, data, toItem])
}
