import { z } from 'zod'
import { uuid } from '../fields.ts'

export const WORKSPACE_NAME_MAX = 255

export const workspaceMemberSchema = z.object({
  userId: uuid,
  name: z.string().nullable(),
  role: z.enum(['owner', 'admin', 'member']),
  joinedAt: z.string().nullable(),
  isCurrent: z.boolean(),
})
export type WorkspaceMember = z.infer<typeof workspaceMemberSchema>

export const workspaceSettingsSchema = z.object({
  id: uuid,
  name: z.string(),
  isPersonal: z.boolean(),
  createdAt: z.string(),
  /** Opaque. A rename that names an older one gets 409. */
  revision: z.string(),
  canRename: z.boolean(),
  members: z.array(workspaceMemberSchema),
})
export type WorkspaceSettings = z.infer<typeof workspaceSettingsSchema>

export const workspaceRenameSchema = z.strictObject({
  name: z.string().trim().min(1).max(WORKSPACE_NAME_MAX),
  revision: z.string().min(1).max(100),
})
