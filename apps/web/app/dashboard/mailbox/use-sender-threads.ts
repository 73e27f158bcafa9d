import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { senderThreadsSql, type SenderThreadRow } from './contact-mail-queries.ts'
import { normalizeSubject } from './normalize-subject.ts'

const MAX_THREADS = 50

export type EmailRailThread = ReturnType<typeof senderThreadFromRow>

export const senderThreadFromRow = ({ key, message_id, subject, count, at }: SenderThreadRow) => ({
  key,
  messageId: message_id,
  subject: normalizeSubject(subject),
  count,
  at,
})

/** The recent threads that an address took part in, as far as the mirror holds them. */
export function useSenderThreads(email: string | null, limit = 12): { threads: readonly EmailRailThread[] } {
  const address = email?.trim().toLowerCase() ?? ''
  const { data } = useRows(
    scope =>
      address.includes('@') ? senderThreadsSql(scope, address, Math.min(MAX_THREADS, Math.max(1, limit))) : null,
    { transform: rows => rows.map(senderThreadFromRow) },
  )
  return { threads: data }
}
