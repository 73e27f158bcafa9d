import { z } from 'zod'
import { UUID } from './account-scope.ts'

/** The version of the contract under which rows travel. */
export const schemaEpoch = 3
export const MAX_LEASE_MS = 30_000

/** The server's lease on one user's data in one workspace, for one sign-in session. */
export type Admission = z.infer<typeof admissionSchema>
export const admissionSchema = z.object({
  userId: z.string().regex(UUID),
  workspaceId: z.string().regex(UUID),
  sessionId: z.string().min(1),
  schemaEpoch: z.literal(schemaEpoch),
  // On the server's clock. Here only their difference counts, and which of two records is newer.
  verifiedAt: z.number(),
  expiresAt: z.number(),
})

/** When each record was asked for, in monotonic milliseconds: a lease counts from then, however slow the answer. */
const requestStarts = new WeakMap<Admission, number>()

export function rememberRequestStart(admission: Admission, startedAt: number) {
  requestStarts.set(admission, startedAt)
  return admission
}

export const requestStartOf = (admission: Admission) => requestStarts.get(admission)

/** `now` in monotonic milliseconds. Zero or less: the lease is over. */
export const admissionRemainingMs = (admission: Admission, now: number) =>
  (requestStartOf(admission) ?? now) + admission.expiresAt - admission.verifiedAt - now

export const admissionHeaders = (admission: Admission): Record<string, string> => ({
  'x-zenqo-data-schema': String(admission.schemaEpoch),
  'x-zenqo-expected-user-id': admission.userId,
  'x-zenqo-expected-workspace-id': admission.workspaceId,
  'x-zenqo-expected-session-id': admission.sessionId,
})

export const isSameIdentity = (a: Admission, b: Admission) =>
  a.userId === b.userId &&
  a.workspaceId === b.workspaceId &&
  a.sessionId === b.sessionId &&
  a.schemaEpoch === b.schemaEpoch
