import { z } from 'zod'

/** An agent's access from before AI apps connected by consent. */
const mcpGrantSchema = z.object({
  grantId: z.string(),
  clientId: z.string(),
  scopes: z.array(z.string()),
  grantedAt: z.string(),
})
export type McpGrant = z.infer<typeof mcpGrantSchema>

/** `GET /api/settings` */
export const settingsProjectionSchema = z.object({
  connections: z.object({ linkedin: z.object({ connected: z.boolean() }) }),
  integrations: z.object({ remoteAdmitted: z.boolean(), mcpGrants: z.array(mcpGrantSchema) }),
})
export type SettingsProjection = z.infer<typeof settingsProjectionSchema>

/** `GET` and `POST /api/connections/granola/key` */
export const granolaKeySchema = z.object({
  /** The feature is offered to this account. */
  available: z.boolean(),
  connected: z.boolean().catch(false),
  status: z.string().nullable().catch(null),
  /** "on" when Granola pushes new notes. */
  webhook: z.string().nullable().catch(null),
  notesRead: z.number().catch(0),
})
export type GranolaKeyState = z.infer<typeof granolaKeySchema>

/** `GET /api/channels/imessage/link` */
export const iMessageLinkSchema = z
  .object({
    state: z.string().pipe(z.enum(['unavailable', 'none', 'active', 'paused', 'relink', 'other']).catch('other')),
    binding: z
      .object({ status: z.enum(['active', 'paused', 'relink']), phone: z.string() })
      .nullable()
      .catch(null),
    canUnlink: z.boolean().catch(false),
  })
  .transform(({ binding, ...link }) => ({ ...link, phone: binding?.phone ?? null }))
export type IMessageLink = z.output<typeof iMessageLinkSchema>
