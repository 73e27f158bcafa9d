import { z } from 'zod'
import { boundedText, freeObject, timestamp, uuid } from '../fields.ts'
import { FleetDevicePlatform } from './device-token.ts'

// A user's devices report to the server, which hands them work on LinkedIn.

export const FleetJobKind = z.enum(['linkedin.enrich_contact', 'linkedin.send_dm'])

const importedCount = z.int().min(0).max(100_000)
export const OvernightReceipt = z.strictObject({
  finishedAt: timestamp,
  startedAt: timestamp.optional(),
  outcome: z.enum([
    'completed',
    'incomplete',
    'expired',
    'cancelled',
    'system_unavailable',
    'owner_unavailable',
    'scheduling_failed',
  ]),
  connectionsProcessed: importedCount,
  profilesProcessed: importedCount,
})

export const FleetDevice = z.object({
  overnightReceipt: OvernightReceipt.optional(),
  id: uuid,
  platform: FleetDevicePlatform,
  capabilities: z.array(boundedText(1, 100)).max(16),
  engineVersion: boundedText(0, 64).optional(),
  /** Null says that the device doesn't know. Absent says nothing, and the server keeps what it had. */
  linkedinSessionReady: z.boolean().nullable().optional(),
})
export type FleetDevice = z.infer<typeof FleetDevice>

export const FleetJobResult = z.object({
  jobId: uuid,
  ok: z.boolean(),
  resultSummary: boundedText(0, 500).optional(),
  resultJson: freeObject.optional(),
  errorCode: boundedText(0, 100).optional(),
})
export type FleetJobResult = z.infer<typeof FleetJobResult>

/** One approved ask at one generation, under which an approved action may execute. */
export const ApprovalExecutionScope = z.object({ askId: uuid, generation: z.int().positive() })
export const ApprovalScopeAcknowledgement = z.object({ acknowledged: z.array(ApprovalExecutionScope) })

export const FleetPollRequest = z.object({
  approvalScopes: z.array(ApprovalExecutionScope).max(500).optional(),
  device: FleetDevice,
  /** Outcome of the job that an earlier poll handed out. */
  result: FleetJobResult.optional(),
  /** Asks for a job. */
  claim: z.boolean(),
})
export type FleetPollRequest = z.infer<typeof FleetPollRequest>

export const FleetJobAssignment = z.object({
  approvalScope: ApprovalExecutionScope.optional(),
  attemptCount: z.int().positive().optional(),
  jobId: uuid,
  kind: FleetJobKind,
  payload: freeObject,
})
export type FleetJobAssignment = z.infer<typeof FleetJobAssignment>

/** The first pass over new connections that the device should adopt. */
const FleetFirstPass = z.object({ sweepId: uuid, sourceProfileUrn: z.string() })

/** Which syncs the server considers due. */
export const FleetSync = z.object({
  due: z.array(z.string()),
  first: z.object({ state: z.string(), stage: z.string().nullable(), resumeOn: z.string().nullable() }).optional(),
  pass: FleetFirstPass.optional(),
})
export type FleetSync = z.infer<typeof FleetSync>

export const FleetPollResponse = z.object({
  approvedRunnable: z.int().min(0).optional(),
  approvedNextEligibleAt: z.string().nullable().optional(),
  approvalScopes: z.array(ApprovalExecutionScope).optional(),
  terminalDisposition: z.object({ jobId: uuid, status: z.literal('outcome_unknown') }).optional(),
  approvedPending: z.int().min(0).optional(),
  /** False when the server no longer allows capture for this user. */
  linkedinAccessAllowed: z.boolean().optional(),
  next: FleetJobAssignment.nullable(),
  /** False when the device no longer held the job whose result it sent. */
  accepted: z.boolean(),
  droppedCapabilities: z.array(z.string()).optional(),
  sync: FleetSync.optional(),
})
export type FleetPollResponse = z.infer<typeof FleetPollResponse>

export const FLEET_SYNC_WORK = ['self', 'connections', 'profiles', 'companies', 'messages'] as const
export type FleetSyncWork = (typeof FLEET_SYNC_WORK)[number]

/** The due work that this client knows, in its own order. */
export function dueSyncWork(sync: unknown): FleetSyncWork[] {
  const due = z.object({ due: z.array(z.unknown()) }).safeParse(sync).data?.due ?? []
  return FLEET_SYNC_WORK.filter(work => due.includes(work))
}
