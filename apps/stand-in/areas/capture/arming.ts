import type { Transaction } from '@electric-sql/pglite'
import { HttpError } from '../../http/responses.ts'

// A device says that it is capturing, or no longer is. Its claims are numbered, so that a late one changes nothing.

const ARM_LIFETIME = '1 hour'

async function takeClaim(transaction: Transaction, deviceId: string, claimSeq: number | undefined) {
  const { rows } = await transaction.query<{ isSuperseded: boolean | null }>(
    `SELECT capture_claim_seq > $2 AS "isSuperseded" FROM fleet_devices WHERE id = $1 AND first_polled_at IS NOT NULL`,
    [deviceId, claimSeq ?? null],
  )
  if (!rows[0]) throw new HttpError(403, { error: 'device_unbound' })
  if (rows[0].isSuperseded) throw new HttpError(409, { error: 'claim_superseded' })
  await transaction.query(
    `UPDATE fleet_devices SET capture_claim_seq = coalesce($2, capture_claim_seq) WHERE id = $1`,
    [deviceId, claimSeq ?? null],
  )
}

export async function arm(transaction: Transaction, deviceId: string, claimSeq: number | undefined) {
  await takeClaim(transaction, deviceId, claimSeq)
  const { rows } = await transaction.query<{ armedAt: Date; expiresAt: Date }>(
    `INSERT INTO capture_arm_receipts (user_id, fleet_device_id, device_platform, attempt_generation, expires_at)
     SELECT user_id, id, platform, 1, now() + $2::interval FROM fleet_devices WHERE id = $1
     ON CONFLICT (user_id, fleet_device_id, attempt_generation) DO UPDATE
       SET armed_at = now(), expires_at = excluded.expires_at, voided_at = NULL, void_reason = NULL
     RETURNING armed_at AS "armedAt", expires_at AS "expiresAt"`,
    [deviceId, ARM_LIFETIME],
  )
  return rows[0]!
}

export async function disarm(transaction: Transaction, deviceId: string, claimSeq: number | undefined) {
  await takeClaim(transaction, deviceId, claimSeq)
  const { affectedRows = 0 } = await transaction.query(
    `UPDATE capture_arm_receipts SET voided_at = now(), void_reason = 'sweep_retired'
     WHERE fleet_device_id = $1 AND voided_at IS NULL`,
    [deviceId],
  )
  return { voided: affectedRows }
}
