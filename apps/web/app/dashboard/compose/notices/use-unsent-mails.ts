import { systemTime } from '@zenqo/contracts/time.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { requestAcquisition } from '@zenqo/local-db/replication/asking/request-acquisition.ts'
import { useEffect } from 'react'
import { readDraft } from '../../mailbox/read-draft.ts'
import { findUnsentMails } from '../core/send-notes.ts'
import { followScheduledMails } from '../sending/scheduled-mails.ts'
import { reportUnsentDraft } from './unsent-draft.ts'

/** Says which mails were not sent: the application ended during their undo window, or they failed when they were due. */
export function useUnsentMails(): void {
  const scope = useDashboardScope()
  const { lease, canRead } = useLease()
  const db = canRead ? lease?.db : null
  useEffect(() => {
    if (!scope) return undefined
    const controller = new AbortController()
    const { signal } = controller
    followScheduledMails(scope, reportUnsentDraft, systemTime, signal).catch(error => {
      if (!signal.aborted) console.warn('Scheduled mails could not be followed', error)
    })
    return () => controller.abort()
  }, [scope])
  useEffect(() => {
    if (!scope || !db) return undefined
    const controller = new AbortController()
    const { signal } = controller
    async function isStillDraft(draftId: string) {
      await requestAcquisition(db!, 'mailbox_messages', { kind: 'ids', ids: [draftId] }, { signal, refresh: true })
      return (await readDraft(db!, scope!, draftId)) !== null
    }
    findUnsentMails(
      scope,
      isStillDraft,
      ({ draftId, isScheduled }) =>
        reportUnsentDraft(draftId, isScheduled ? 'Your mail was not scheduled.' : undefined),
      systemTime,
      signal,
    ).catch(error => {
      if (!signal.aborted) console.warn('A held send could not be looked up', error)
    })
    return () => controller.abort()
  }, [scope, db])
}
