import type { AdmissionFence } from '../admission/admission-fence.ts'
import type { Admission } from '../admission/admission.ts'
import type { LocalDb } from '../local-db.ts'
import { openAborted } from './abortable-open.ts'

/**
 * A workspace that was once revoked in this store opens again only after the server has admitted the user afresh; the
 * mark of the revocation goes then. `db` is the unguarded handle.
 */
export async function confirmAdmission(
  db: LocalDb,
  fence: AdmissionFence,
  refreshAdmission?: () => Promise<Admission>,
  signal?: AbortSignal,
) {
  const { userId, workspaceId } = fence.admission
  const { rows } = await db.query<{ observed_at: string }>(
    'SELECT observed_at::text FROM _sync_revocations WHERE user_id = $1::uuid AND workspace_id = $2::uuid',
    [userId, workspaceId],
  )
  const mark = rows[0]
  if (mark || fence.accessState === 'locked') {
    if (!refreshAdmission) throw new Error('Workspace access requires fresh server admission')
    const admission = await refreshAdmission()
    if (signal?.aborted) throw openAborted()
    fence.renew(admission)
  }
  if (mark) {
    const removed = await db.transaction(transaction =>
      transaction.query(
        `DELETE FROM _sync_revocations
         WHERE user_id = $1::uuid AND workspace_id = $2::uuid AND observed_at = $3::timestamptz
         RETURNING 1`,
        [userId, workspaceId, mark.observed_at],
      ),
    )
    if (removed.rowCount !== 1) throw new Error('Workspace access changed during admission')
  }
  fence.capture()
}
