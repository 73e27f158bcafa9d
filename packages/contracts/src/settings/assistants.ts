import { z } from 'zod'

// The assistants that may use the user's workspace.

export const settingsScopeSchema = z.object({
  scope: z.string(),
  group: z.string(),
  title: z.string(),
  description: z.string(),
})

export const settingsAssistantSchema = z.object({
  consentId: z.string(),
  clientId: z.string(),
  assistant: z.string(),
  workspace: z.string(),
  scopes: z.array(z.string()),
  connectedAt: z.string(),
  /** "retryable" marks a removal that failed and that the user must finish. */
  disconnectState: z.string(),
})

export const settingsAssistantsSchema = z.object({
  account: z.string(),
  connections: z.array(settingsAssistantSchema),
  scopeCatalog: z.array(settingsScopeSchema),
})
export type SettingsAssistants = z.infer<typeof settingsAssistantsSchema>
