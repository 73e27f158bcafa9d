import type { SecuritySession } from '@zenqo/contracts/settings/security.ts'
import { defineRecord, defineRecords } from '../../records/records.ts'
import type { AreaContext } from '../area.ts'

/** Every session that began, by its id. Whether it has ended is in `endedSessions`. */
export const knownSessions = defineRecords<Omit<SecuritySession, 'id' | 'current'>>('security.sessions')

/** When the user last proved who they are, in any session. */
export const lastSignInAt = defineRecord('security.last-sign-in', 0)

export function recordActivity({ records, owner, time }: AreaContext, sessionId: string) {
  const lastActiveAt = new Date(time.now()).toISOString()
  const known = records(knownSessions).get(sessionId) ?? { label: 'Zenqo for Mac', location: owner.place.city }
  records(knownSessions).set(sessionId, { ...known, lastActiveAt })
}

export function recordSignIn(context: AreaContext, sessionId: string) {
  recordActivity(context, sessionId)
  context.record(lastSignInAt).set(context.time.now())
}
