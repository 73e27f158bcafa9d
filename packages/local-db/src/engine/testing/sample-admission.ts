import type { Admission } from '../admission/admission.ts'

/** A lease of 30 s. */
export const sampleAdmission = (changes: Partial<Admission> = {}): Admission => ({
  userId: '11111111-1111-4111-8111-111111111111',
  workspaceId: '22222222-2222-4222-8222-222222222222',
  sessionId: 'session-1',
  schemaEpoch: 3,
  verifiedAt: 1_000_000,
  expiresAt: 1_030_000,
  ...changes,
})
