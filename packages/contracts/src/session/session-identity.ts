import { z } from 'zod'
import { lowerCaseUuid } from '../fields.ts'

/** Who is signed in, and by which sign-in. A refreshed token leaves both as they are. */
export type SessionIdentity = z.infer<typeof SessionIdentity>
export const SessionIdentity = z.object({ userId: lowerCaseUuid, sessionId: lowerCaseUuid })

/** Two absent identities are not the same one. */
export const sameIdentity = (a: SessionIdentity | null, b: SessionIdentity | null): boolean =>
  a !== null && b !== null && a.userId === b.userId && a.sessionId === b.sessionId
