import type { PendingJob } from '@zenqo/contracts/chat/tool-results.ts'
import { isUuid } from '@zenqo/contracts/fields.ts'
import { idAcquisitions } from '@zenqo/hooks/live-read/acquisition-descriptors.ts'
import { useRows } from '@zenqo/hooks/live-read/use-rows.ts'
import { sql } from '@zenqo/local-db/schema/sql.ts'
import { INBOX_HREF } from '../../navigation/mail-address.ts'
import { useLocalRouter } from '../../navigation/router.ts'
import { type JobStatus, PendingJobCard } from '../cards/pending-job-card.tsx'

interface JobRow {
  status: string
  result_summary: string | null
}

/** A job whose outcome is unknown stays pending: "failed" would invite a second send. */
const JOB_STATUS: Readonly<Record<string, JobStatus>> = {
  claimed: 'running',
  done: 'done',
  failed: 'failed',
  cancelled: 'failed',
}

function usePendingJob(jobId: string) {
  const id = isUuid(jobId) ? jobId : null
  const [job] = useRows(
    ({ userId, workspaceId }) =>
      id === null
        ? null
        : sql<JobRow>`SELECT status, result_summary FROM fleet_jobs
            WHERE id = ${id} AND user_id = ${userId} AND workspace_id = ${workspaceId} LIMIT 1`,
    { acquisitions: idAcquisitions('fleet_jobs', [id]) },
  ).data
  const status = JOB_STATUS[job?.status ?? ''] ?? 'pending'
  return { status, landedSummary: (status === 'done' && job?.result_summary) || null }
}

/** Follows the job's row in the mirror. */
export function PendingJobCardLive({ payload }: { payload: PendingJob }) {
  const { push } = useLocalRouter()
  const job = usePendingJob(payload.jobId)
  const onOpenInbox = payload.landing === 'inbox' ? () => push(INBOX_HREF) : undefined
  return <PendingJobCard {...payload} {...job} onOpenInbox={onOpenInbox} />
}
