import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useScopedQuery } from '@zenqo/hooks/records/use-scoped-query.ts'
import { str } from '@zenqo/local-db/display/read-fields.ts'
import { useEffect } from 'react'
import { useLocalRouter } from '../navigation/router.ts'
import { INBOX_HREF, mailHref } from '../navigation/mail-address.ts'

const THREAD_SQL = `
  SELECT representative_message_id FROM mail_threads WHERE user_id = $1 AND workspace_id = $2 AND id = $3`

/** Leads from a conversation to the mail that stands for it, or to the list when there is none. */
export function LinkedThread({ id }: { id: string }) {
  const { replace } = useLocalRouter()
  const { data, isLoading } = useScopedQuery(THREAD_SQL, id, idAcquisitions('mail_threads', [id]))
  const messageId = data[0] && str(data[0], 'representative_message_id')
  useEffect(() => {
    if (!isLoading) replace(messageId ? mailHref(messageId) : INBOX_HREF)
  }, [isLoading, messageId, replace])
  return null
}
