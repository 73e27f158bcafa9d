/*
 * Builds complete records for tests of the connections code. The builders fill in neutral
 * defaults, so a test names just the fields it is about, and `sampleConnections` carries the ids
 * of `SCOPE`.
 */
import type { SettingsAssistants } from '@zenqo/contracts/settings/assistants.ts'
import type { SettingsApp, SettingsConnections, SettingsLinkedIn } from '@zenqo/contracts/settings/connections.ts'
import type { ProviderIdentity } from '@zenqo/contracts/settings/provider-status.ts'

export const SCOPE = {
  userId: '7d1f0d6e-0000-4000-8000-000000000001',
  workspaceId: '7d1f0d6e-0000-4000-8000-000000000002',
}
export const APP_ID = '7d1f0d6e-0000-4000-8000-000000000003'

export const sampleApp = (changes: Partial<SettingsApp> = {}): SettingsApp => ({
  kind: 'notion',
  label: 'Notion',
  description: '',
  authKind: 'oauth',
  connectionId: APP_ID,
  status: 'Connected',
  needsAttention: false,
  readingSince: null,
  dataThrough: null,
  connectPath: '',
  ...changes,
})

/**
 * Derives `liveCount` from the given states, so the two agree: two `Live` states and one other
 * give three limbs and a count of 2.
 */
export const sources = (...states: SettingsLinkedIn['limbs'][number]['state'][]) => ({
  accessAllowed: true,
  limbs: states.map(state => ({ platform: 'ios', label: 'iPhone', state, lastSeenAt: null })),
  liveCount: states.filter(state => state === 'Live').length,
})

/**
 * `linkedin` is merged field by field over its defaults, but `changes` is spread last and
 * shallowly. A `linkedin` inside `changes` therefore replaces the whole merged object, along with
 * whatever the first argument set.
 */
export const sampleConnections = (
  linkedin: Partial<SettingsLinkedIn> = {},
  changes: Partial<SettingsConnections> = {},
): SettingsConnections => ({
  ...SCOPE,
  checkedAt: '',
  mail: [],
  apps: [],
  linkedin: {
    accessAllowed: false,
    name: null,
    profileUrl: null,
    peopleRead: 0,
    lastRefreshedAt: null,
    limbs: [],
    liveCount: 0,
    ...linkedin,
  },
  locked: false,
  lockedLine: null,
  ...changes,
})

export const sampleAssistants = (disconnectState: string): SettingsAssistants => ({
  account: '',
  scopeCatalog: [],
  connections: [
    { consentId: 'c', clientId: 'k', assistant: 'Scribe', workspace: '', scopes: [], connectedAt: '', disconnectState },
  ],
})

export const sampleIdentity: ProviderIdentity = {
  connectionId: 'm',
  provider: 'google',
  email: 'robin@tides.example',
  phase: 'ready',
  accountState: 'connected',
  sendable: true,
  isDefault: true,
  lastSyncedAt: null,
}
