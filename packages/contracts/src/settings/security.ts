import { z } from 'zod'
import { uuid } from '../fields.ts'

export const securitySessionSchema = z.object({
  id: uuid,
  label: z.string(),
  current: z.boolean(),
  lastActiveAt: z.string().nullable(),
  location: z.string().nullable(),
})
export type SecuritySession = z.infer<typeof securitySessionSchema>

export const securitySnapshotSchema = z.object({
  userId: uuid,
  workspaceId: uuid,
  /** The session that asked. */
  sessionId: uuid,
  sessions: z.array(securitySessionSchema),
})
export type SecuritySnapshot = z.infer<typeof securitySnapshotSchema>

export const securityRevokeSchema = z.strictObject({ sessionId: uuid })
export const securityRevocationSchema = z.object({ userId: uuid, sessionId: uuid, current: z.boolean() })

export const accountDeletionSchema = z.strictObject({ confirmation: z.literal('DELETE'), email: z.string() })
