import { z } from 'zod'

// What the settings show of the user's connections.

export const MAIL_PROVIDERS = ['google', 'microsoft'] as const
export const PROVIDER_IDENTITY_PHASES = ['starting', 'syncing', 'retrying', 'ready', 'needs_attention'] as const
export const MAIL_ACCOUNT_STATES = ['connected', 'syncing', 'needs_sign_in'] as const

export const settingsMailSchema = z.object({
  connectionId: z.string(),
  provider: z.enum(MAIL_PROVIDERS),
  email: z.string(),
  phase: z.enum(PROVIDER_IDENTITY_PHASES),
  sendable: z.boolean(),
  isDefault: z.boolean(),
  /** For display. "Needs attention" marks a mailbox whose user must sign in again. */
  status: z.string(),
  lastSyncedAt: z.string().nullable(),
  connectedAt: z.string(),
})

export const settingsAppSchema = z.object({
  kind: z.string(),
  label: z.string(),
  description: z.string(),
  authKind: z.string(),
  connectionId: z.string().nullable(),
  /** For display. */
  status: z.string(),
  needsAttention: z.boolean(),
  readingSince: z.string().nullable(),
  dataThrough: z.string().nullable(),
  /** Route that starts or repeats the connection. */
  connectPath: z.string(),
  serverUrl: z.string().optional(),
})

/** A device or browser that reads LinkedIn for the user. */
export const settingsLimbSchema = z.object({
  platform: z.string(),
  label: z.string(),
  state: z.enum(['Live', 'Asleep', 'Signed out', 'Not set up', 'Checking']),
  lastSeenAt: z.string().nullable(),
})

/** Kind of device on which a paused sync goes on. */
export const syncResumeOnSchema = z.enum(['ios', 'mac_daemon', 'chrome_extension']).nullable()

export const settingsLinkedInMessagesSyncSchema = z.object({
  state: z.enum(['none', 'waiting', 'reading', 'paused', 'ready']),
  conversations: z.int(),
  read: z.int(),
  resumeOn: syncResumeOnSchema,
})

export const settingsLinkedInFirstSyncSchema = z.object({
  state: z.enum(['none', 'syncing', 'paused', 'done']),
  stage: z.enum(['connections', 'profiles', 'messages']).nullable(),
  resumeOn: syncResumeOnSchema,
})

export const settingsLinkedInSyncSchema = z.object({
  state: z.enum(['none', 'importing', 'reading', 'paused', 'ready']),
  total: z.int(),
  readable: z.int(),
  read: z.int(),
  resumeOn: syncResumeOnSchema,
  messages: settingsLinkedInMessagesSyncSchema.optional(),
  first: settingsLinkedInFirstSyncSchema.optional(),
})

export const settingsLinkedInSchema = z.object({
  accessAllowed: z.boolean(),
  name: z.string().nullable(),
  profileUrl: z.string().nullable(),
  peopleRead: z.int(),
  lastRefreshedAt: z.string().nullable(),
  limbs: z.array(settingsLimbSchema),
  liveCount: z.int(),
  sync: settingsLinkedInSyncSchema.optional(),
})

export const settingsConnectionsSchema = z.object({
  userId: z.string(),
  workspaceId: z.string(),
  checkedAt: z.string(),
  mail: z.array(settingsMailSchema),
  apps: z.array(settingsAppSchema),
  linkedin: settingsLinkedInSchema,
  locked: z.boolean(),
  /** Shown while `locked`. */
  lockedLine: z.string().nullable(),
})
export type SettingsConnections = z.infer<typeof settingsConnectionsSchema>
export type SettingsMail = z.infer<typeof settingsMailSchema>
export type SettingsApp = z.infer<typeof settingsAppSchema>
export type SettingsLinkedIn = z.infer<typeof settingsLinkedInSchema>
