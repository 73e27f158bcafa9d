import { z } from 'zod'

/** A group that the server suggests. */
const groupClusterSchema = z.object({
  key: z.string(),
  name: z.string(),
  memberCount: z.int(),
  contactIds: z.array(z.string()),
})
export type GroupCluster = z.infer<typeof groupClusterSchema>

/** The response of `GET /api/groups/context`. */
export const groupContextSchema = z.object({
  userId: z.string(),
  workspaceId: z.string(),
  clusters: z.array(groupClusterSchema),
})
export type GroupContext = z.infer<typeof groupContextSchema>
