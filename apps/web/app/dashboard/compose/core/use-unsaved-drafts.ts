import { sleep, systemTime } from '@zenqo/contracts/time.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useDispatchDraftSave } from '@zenqo/hooks/local-actions/mail.ts'
import { useLease } from '@zenqo/hooks/live-read/use-lease.ts'
import { requestAcquisition } from '@zenqo/local-db/replication/asking/request-acquisition.ts'
import { useEffect } from 'react'
import { contentRepositoryFor } from '../../mailbox/content-repository.ts'
import { readDraft } from '../../mailbox/read-draft.ts'
import { saveUnsavedDrafts, unsavedDraftsKey } from './unsaved-drafts.ts'

/** An unreachable server doesn't keep the user from the edits. */
const REFRESH_TIMEOUT_MS = 15_000
const BODY_POLL_MS = 200

/** Saves the edits that a closed composer left behind: once the database is open, or at once in another window. */
export function useUnsavedDrafts(): void {
  const scope = useDashboardScope()
  // Changes each time the database opens, so that the effect runs again.
  const saveDraft = useDispatchDraftSave()
  const { lease, canRead } = useLease()
  const db = canRead ? lease?.db : null
  useEffect(() => {
    if (!scope || !db) return undefined
    const controller = new AbortController()
    /** Null when there is no such draft, or the server doesn't say what is in it. */
    async function readText(draftId: string) {
      const signal = AbortSignal.any([controller.signal, AbortSignal.timeout(REFRESH_TIMEOUT_MS)])
      const demand = contentRepositoryFor(db!, scope!).watch([draftId], 'selected')
      try {
        await requestAcquisition(db!, 'mailbox_messages', { kind: 'ids', ids: [draftId] }, { signal, refresh: true })
        for (;;) {
          const draft = await readDraft(db!, scope!, draftId)
          if (draft?.bodyState !== 'body-unresolved') return draft?.bodyText ?? null
          await sleep(systemTime, BODY_POLL_MS, signal)
        }
      } catch {
        controller.signal.throwIfAborted()
        return null
      } finally {
        demand.close()
      }
    }
    const save = () => {
      saveUnsavedDrafts(scope, saveDraft, readText).catch(error => {
        if (!controller.signal.aborted) console.warn('Kept drafts stay unsaved', error)
      })
    }
    save()
    const onStorage = ({ key, newValue }: StorageEvent) => {
      if (newValue && key === unsavedDraftsKey(scope)) save()
    }
    window.addEventListener('storage', onStorage, { signal: controller.signal })
    return () => controller.abort()
  }, [scope, db, saveDraft])
}
