import type { Transaction } from '@electric-sql/pglite'
import type { FleetDevice, FleetJobAssignment, FleetJobResult } from '@zenqo/contracts/devices/fleet.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'

// The devices that poll, and the jobs that they take.

export async function keepDevice(transaction: Transaction, { userId }: AccountScope, device: FleetDevice) {
  await transaction.query(
    `INSERT INTO fleet_devices AS known
       (id, user_id, platform, capabilities, engine_version, linkedin_session_ready, first_polled_at)
     VALUES ($1, $2, $3, $4, $5, $6, now())
     ON CONFLICT (id) DO UPDATE SET
       capabilities = $4, engine_version = $5, last_seen_at = now(),
       first_polled_at = coalesce(known.first_polled_at, now()),
       linkedin_session_ready = CASE WHEN $7 THEN $6 ELSE known.linkedin_session_ready END,
       linkedin_session_ready_changed_at = CASE
         WHEN $7 AND $6 IS DISTINCT FROM known.linkedin_session_ready THEN now()
         ELSE known.linkedin_session_ready_changed_at
       END`,
    [
      device.id,
      userId,
      device.platform,
      device.capabilities,
      device.engineVersion ?? null,
      device.linkedinSessionReady ?? null,
      device.linkedinSessionReady !== undefined,
    ],
  )
}

/** False when the device no longer holds the job. */
export async function storeResult(transaction: Transaction, deviceId: string, result: FleetJobResult) {
  const { affectedRows } = await transaction.query(
    `UPDATE fleet_jobs SET status = $3, result_summary = $4, error_code = $5, finished_at = now()
     WHERE id = $1 AND claimed_by_device = $2 AND status = 'claimed'`,
    [result.jobId, deviceId, result.ok ? 'done' : 'failed', result.resultSummary ?? null, result.errorCode ?? null],
  )
  return affectedRows === 1
}

/** The oldest job that the device can do. One whose claim has lapsed is handed out again. */
export async function claimJob(transaction: Transaction, { userId }: AccountScope, device: FleetDevice) {
  const { rows } = await transaction.query<FleetJobAssignment>(
    `UPDATE fleet_jobs
     SET status = 'claimed', claimed_by_device = $2, claim_expires_at = now() + interval '10 minutes',
       attempt_count = attempt_count + 1
     WHERE id = (
       SELECT id FROM fleet_jobs
       WHERE user_id = $1 AND kind = ANY($3) AND (status = 'queued' OR (status = 'claimed' AND claim_expires_at < now()))
         AND (dispatch_scope = 'capability' OR initiating_device_id = $2)
       ORDER BY created_at LIMIT 1
     )
     RETURNING id AS "jobId", kind, payload, attempt_count AS "attemptCount"`,
    [userId, device.id, device.capabilities],
  )
  return rows[0] ?? null
}

export async function queueEnrichContact(transaction: Transaction, account: AccountScope, contactId: string) {
  const { rows } = await transaction.query<{ jobId: string }>(
    `INSERT INTO fleet_jobs (user_id, workspace_id, kind, origin, contact_id, payload)
     VALUES ($1, $2, 'linkedin.enrich_contact', 'user', $3, $4) RETURNING id AS "jobId"`,
    [account.userId, account.workspaceId, contactId, { contactId }],
  )
  return rows[0]!
}
